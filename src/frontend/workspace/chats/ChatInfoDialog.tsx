/*
 * Shows the group information of a workspace chat in a modal, loading that screen's code through a
 * dynamic import. Title and access come from the same card model as the chat's card, so the two
 * agree.
 */
import { always, openChat } from '../../foundation/routes';
import { lazyScreen, ModalDialog } from '../../foundation/ui';
import { type OrgChatPageItem, toOrgChatCardModel } from './orgChatItems';

const GroupInfo = lazyScreen(async () => (await import('../../chat-management/group-info')).GroupInfo);

interface ChatInfoDialogProps {
  item: OrgChatPageItem;
  onClose(): void;
  onNavigateToChat?(): void;
}

export function ChatInfoDialog({ item, onClose, onNavigateToChat }: ChatInfoDialogProps) {
  const { chat, hasAccess } = toOrgChatCardModel(item);
  // Closes the panel before opening the chat; the caller's callback runs last, after navigation
  // was requested.
  const goToChat = () => {
    onClose();
    openChat(item.chatId, always);
    onNavigateToChat?.();
  };
  return (
    <ModalDialog
      isOpen
      enableVerticalScroll
      title={chat.title}
      description="Group information"
      onClose={onClose}
    >
      <GroupInfo
        chat={chat}
        hasAccess={hasAccess}
        stayInCurrentSectionOnLeave
        onMessageClick={goToChat}
        onClose={onClose}
      />
    </ModalDialog>
  );
}
