/*
 * Shows a paragraph for each sign-out that was not confirmed, so both can appear together.
 * CleanupGate spreads the stored notice into these props and renders this in place of every route
 * while that notice is set. The button has the focus from the start and calls onRead, which comes
 * with the notice.
 */
import { supportEmail } from '../../foundation/config';
import type { OpenSessions } from '../../foundation/session';
import { Button, ExternalLink, Text } from '../../foundation/ui';
import { WindowNotice } from './WindowNotice';

/** Says after a sign-out which sessions may still be open on the servers, and how they end. */
export function OpenSessionsNotice({ zulvo, telegram, onRead }: OpenSessions & { onRead(): void }) {
  return (
    <WindowNotice title="You are signed out, but only on this device">
      {telegram && (
        <Text color="secondary">
          Telegram did not confirm the sign-out and may still list this device among your active sessions. End
          that session in Telegram on another device.
        </Text>
      )}
      {zulvo && (
        <Text color="secondary">
          Zulvo’s server did not confirm the sign-out and may keep this session until it expires. Nobody can
          use it from this device any more. To have it ended earlier, write to{' '}
          <ExternalLink href={`mailto:${supportEmail}`}>{supportEmail}</ExternalLink>.
        </Text>
      )}
      <Button autoFocus onClick={onRead}>
        OK
      </Button>
    </WindowNotice>
  );
}
