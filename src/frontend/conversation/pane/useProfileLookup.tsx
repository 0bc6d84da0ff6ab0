import { useCallback, useState } from 'react';
import type * as Td from 'tdlib-types';
import { chatProjectionClient } from '../../foundation/clients';
import { useScopeGuard } from '../../foundation/kit';
import { NoticeSnackbar } from '../../telegram/content';
import { lookupUser, parseRawJson } from '../../telegram/data';
import { UserProfileDialog } from '../header';

/** From the mirror, else from Telegram. A failure of either only means that the user was not found there. */
async function findUser(userId: number): Promise<Td.user | null> {
  const row = await chatProjectionClient.getUser({ userId: String(userId) }).catch(() => null);
  return parseRawJson<Td.user>(row?.rawJson) ?? lookupUser(userId).catch(() => null);
}

/** The profile of whoever's avatar or mention is clicked; render `dialog` once. */
export function useProfileLookup() {
  const [user, showUser] = useState<Td.user | null>(null);
  const [isMissing, setIsMissing] = useState(false);
  const guard = useScopeGuard();

  const openUserProfileById = useCallback(
    (userId: number) => {
      const isLatest = guard.beginLatest();
      void findUser(userId).then((found) => {
        if (!isLatest()) return;
        if (found) showUser(found);
        else setIsMissing(true);
      });
    },
    [guard],
  );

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
