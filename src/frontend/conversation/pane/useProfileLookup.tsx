import { useCallback, useState } from 'react';
import { flushSync } from 'react-dom';
import type * as Td from 'tdlib-types';
import { whileUserStays } from '../../foundation/routes';
import { NoticeSnackbar } from '../../telegram/content';
import { findUser } from '../../telegram/data';
import { UserProfileDialog } from '../header';

/** Opens the profile of a user whose avatar or mention was clicked; render `dialog` once. */
export function useProfileLookup() {
  const [user, showUser] = useState<Td.user | null>(null);
  const [isMissing, setIsMissing] = useState(false);

  const openUserProfileById = useCallback((userId: number) => {
    const stays = whileUserStays();
    findUser(userId).then(
      // At once: a letter typed between the test and the dialog would be cut off from its word.
      (found) => stays() && flushSync(() => showUser(found)),
      () => stays() && setIsMissing(true),
    );
  }, []);

  const dialog = (
    <>
      {user && <UserProfileDialog user={user} onClose={() => showUser(null)} />}
      <NoticeSnackbar
        open={isMissing}
        message="Could not find this user"
        severity="error"
        onClose={() => setIsMissing(false)}
      />
    </>
  );
  return { showUser, openUserProfileById, dialog };
}
