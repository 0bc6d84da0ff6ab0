/*
 * Joins the chat's header to the panel that it opens. The header's two callbacks set one state,
 * and the chat's type then decides whether a user's profile or the group dialog appears.
 */
import { memo, useState } from 'react';
import { lazyScreen, ModalDialog } from '../../foundation/ui';
import { ChatAreaTopRibbon, type ChatAreaTopRibbonProps } from './ChatAreaTopRibbon';
import { UserProfileDialog } from './UserProfileDialog';

/**
 * The dynamic import lets the bundler keep the group panel out of the header's own chunk.
 */
const GroupInfo = lazyScreen(async () => (await import('../../chat-management/group-info')).GroupInfo);

type Props = Omit<ChatAreaTopRibbonProps, 'onGroupInfoClick' | 'onManageGroupClick'>;

/** The header, and the panel of its group or user. Must be keyed by the chat. */
export const ChatHeaderAndInfoPopups = memo(function ChatHeaderAndInfoPopups(props: Props) {
  const { chat, user } = props;
  // The two values differ only for groups, where 'manage' sets the panel's initial view. A private
  // chat shows the profile for either, and nothing if its user is missing.
  const [popup, setPopup] = useState<'info' | 'manage' | null>(null);
  const close = () => setPopup(null);
  const isPrivateChat = chat.type._ === 'chatTypePrivate';

  return (
    <>
      <ChatAreaTopRibbon
        {...props}
        onGroupInfoClick={() => setPopup('info')}
        onManageGroupClick={() => setPopup('manage')}
      />
      {popup && isPrivateChat && user && <UserProfileDialog user={user} onClose={close} />}
      {popup && !isPrivateChat && (
        <ModalDialog isOpen title="Group information" onClose={close}>
          <GroupInfo
            chat={chat}
            initialManageView={popup === 'manage'}
            onMessageClick={close}
            onClose={close}
          />
        </ModalDialog>
      )}
    </>
  );
});
