import { supportEmail } from '../../foundation/config';
import type { OpenSessions } from '../../foundation/session';
import { Button, ExternalLink, Text } from '../../foundation/ui';
import { WindowNotice } from './WindowNotice';

/** Says after a sign-out which sessions the servers still keep open, and how they end. */
export function OpenSessionsNotice({ zulvo, telegram, onRead }: OpenSessions & { onRead(): void }) {
  return (
    <WindowNotice title="You are signed out on this device only">
      {telegram && (
        <Text color="secondary">
          Telegram could not be reached and still lists this device among your active sessions. End that
          session in Telegram on another device.
        </Text>
      )}
      {zulvo && (
        <Text color="secondary">
          Zulvo’s server could not be reached and keeps this session until it expires. Nobody can use it from
          this device any more. To have it ended earlier, write to{' '}
          <ExternalLink href={`mailto:${supportEmail}`}>{supportEmail}</ExternalLink>.
        </Text>
      )}
      <Button autoFocus onClick={onRead}>
        OK
      </Button>
    </WindowNotice>
  );
}
