/*
 * Shows a user's profile in a modal dialog, loading the profile's module through a dynamic import
 * and giving the dialog and its content the same `onClose`.
 */
import type * as Td from 'tdlib-types';
import { lazyScreen, ModalDialog } from '../../foundation/ui';

const UserProfileContainer = lazyScreen(
  async () => (await import('../../chat-management/profile')).UserProfileContainer,
);

export function UserProfileDialog({ user, onClose }: { user: Td.user; onClose(): void }) {
  return (
    <ModalDialog isOpen title="User profile" onClose={onClose}>
      <UserProfileContainer user={user} onClose={onClose} />
    </ModalDialog>
  );
}
