/*
 * Shows a person's Telegram profile in a modal dialog, fetching the code of the profile screen on
 * demand.
 */
import type * as Td from 'tdlib-types';
import { lazyScreen, ModalDialog } from '../../foundation/ui';
import { memberDisplayName } from './roles';

/**
 * The dynamic import keeps the profile module out of the static imports above.
 */
const UserProfileContainer = lazyScreen(
  async () => (await import('../../chat-management/profile')).UserProfileContainer,
);

interface MemberProfileDialogProps {
  user: Td.user;
  onClose(): void;
  /** Called when "Message" has opened a chat, which the screen around the dialog may cover. */
  onNavigateToChat?: () => void;
}

export function MemberProfileDialog({ user, onClose, onNavigateToChat }: MemberProfileDialogProps) {
  // The profile gets the dialog's own onClose, so that it can close the dialog around it.
  return (
    <ModalDialog
      isOpen
      enableVerticalScroll
      title={memberDisplayName(user)}
      description="Telegram profile"
      onClose={onClose}
    >
      <UserProfileContainer user={user} onClose={onClose} onMessageClick={onNavigateToChat} />
    </ModalDialog>
  );
}
