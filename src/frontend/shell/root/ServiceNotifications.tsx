/*
 * Collects Telegram's service notifications in a queue and shows the oldest in a dialog. Closing
 * it drops the first entry, which brings up the next. For types with the sign-out prefix, the
 * submit button runs the device clean-up instead of closing, and a failure appears in the same
 * dialog.
 */
import { useEffect, useState } from 'react';
import type * as Td from 'tdlib-types';
import { errorMessage } from '../../../shared/error-text';
import { useAsyncAction } from '../../foundation/kit';
import { runDeviceCleanup } from '../../foundation/session';
import { Dialog } from '../../foundation/ui';
import { FormattedText, formattedTextOrCaption, formattedTextStyles } from '../../telegram/content';
import { onTelegramUpdate } from '../../telegram/data';

/** Telegram suspects that this device's key is compromised, and offers to sign out. */
const OFFERS_SIGN_OUT = 'AUTH_KEY_DROP_';

/** Shows Telegram's service notifications, one after the other. */
export function ServiceNotifications() {
  const [waiting, setWaiting] = useState<readonly Td.updateServiceNotification[]>([]);
  useEffect(
    () =>
      onTelegramUpdate('updateServiceNotification', 'all', (notice) => {
        // A notice without text is skipped. The updater form matters because this handler is
        // registered once and would otherwise keep seeing the first, empty queue.
        if (formattedTextOrCaption(notice)) setWaiting((all) => [...all, notice]);
      }),
    [],
  );
  const [notice] = waiting;
  // Turns [A, B] into [B], and keeps notices that arrived while A was open.
  const close = () => setWaiting(([, ...later]) => later);
  const signOut = useAsyncAction(() => runDeviceCleanup('confirmed-telegram-reset'), {
    describeError: (error) => `Telegram reset could not finish safely: ${errorMessage(error)}`,
  });
  if (!notice) return null;
  const offersSignOut = notice.type.startsWith(OFFERS_SIGN_OUT);
  return (
    <Dialog
      isOpen
      size="sm"
      title="Telegram"
      description={
        <div className={formattedTextStyles.textContent}>
          <FormattedText text={formattedTextOrCaption(notice)} />
        </div>
      }
      onClose={close}
      onSubmit={offersSignOut ? signOut.run : close}
      submitLabel={offersSignOut ? 'Log Out' : 'OK'}
      submitVariant={offersSignOut ? 'danger' : undefined}
      cancelLabel={offersSignOut ? 'Cancel' : null}
      busy={signOut.busy}
      error={signOut.error}
    />
  );
}
