import type * as Td from 'tdlib-types';
import { lazyScreen, ModalDialog } from '../../foundation/ui';
import { memberDisplayName } from './roles';

const UserProfileContainer = lazyScreen(
  async () => (await import('../../chat-management/profile')).UserProfileContainer,
);

export function MemberProfileDialog({ user, onClose }: { user: Td.user; onClose(): void }) {
  return (
    <ModalDialog
      isOpen
      enableVerticalScroll
      title={memberDisplayName(user)}
      description="Telegram profile"
      onClose={onClose}
    >
      <UserProfileContainer user={user} onClose={onClose} />
    </ModalDialog>
  );
}
