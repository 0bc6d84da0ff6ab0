import { useEffect } from 'react';
import { errorMessage } from '../../../shared/error-text';
import { useAsyncAction } from '../../foundation/kit';
import { runDeviceCleanup } from '../../foundation/session';
import { Alert, Button, Text } from '../../foundation/ui';
import { useTelegramReadyStore } from '../../telegram/data';
import { WindowNotice } from './WindowNotice';

/** Replaces the screens after the session was ended from another device, since every request would fail. */
export function TelegramSessionEnded() {
  // The title bar must not offer what belongs to the account any more.
  useEffect(() => useTelegramReadyStore.setState({ telegramReady: false }), []);
  const reset = useAsyncAction(() => runDeviceCleanup('confirmed-telegram-reset'), {
    describeError: (error) => `Telegram reset could not finish safely: ${errorMessage(error)}`,
  });
  return (
    <WindowNotice title="Your Telegram session has ended">
      <Text color="secondary">
        Telegram signed this device out, most likely from another device. To sign in again, Zulvo removes this
        account’s data from the device and restarts. Your chats and workspaces are not affected.
      </Text>
      {reset.error && <Alert severity="error">{reset.error}</Alert>}
      <Button disabled={reset.busy} onClick={() => reset.run()}>
        {reset.busy ? 'Resetting…' : 'Reset and sign in again'}
      </Button>
    </WindowNotice>
  );
}
