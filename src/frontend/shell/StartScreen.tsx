import { useEffect, useState } from 'react';
import type { ZulvoBridge } from '../../core/bridge/bridge';
import type { AnswerOf } from '../../core/bridge/contract';
import { Stack, Text } from '../foundation/ui';
import styles from './StartScreen.module.css';

type Startup = AnswerOf<'account:getStartup'>;

const descriptions: Record<Startup['lifecycle']['state'], string> = {
  locked: 'Nobody is signed in.',
  active: 'The account is open.',
  'blocked-mismatch': 'This profile belongs to another account.',
  resetting: 'The local session is being reset.',
  'shutting-down': 'Zulvo is closing.',
};

/** Greets the user and tells how the account stands. */
export function StartScreen({
  account,
}: {
  account: Pick<ZulvoBridge['account'], 'getStartup' | 'onStartupChanged'>;
}) {
  const startup = useStartup(account);
  const name = startup?.profile?.first_name;
  return (
    <main className={styles.screen}>
      <Stack spacing="sm" align="center">
        <Text variant="h1">{typeof name === 'string' && startup?.ready ? `Hello ${name}` : 'Zulvo'}</Text>
        <Text variant="body-medium" color="secondary" role="status">
          {startup ? descriptions[startup.lifecycle.state] : 'Starting…'}
        </Text>
      </Stack>
    </main>
  );
}

/** The newest start-up state; the answer and the events race, and the highest revision wins. */
function useStartup(account: Parameters<typeof StartScreen>[0]['account']): Startup | null {
  const [startup, setStartup] = useState<Startup | null>(null);
  useEffect(() => {
    let active = true;
    const apply = (next: Startup) => {
      if (active) setStartup((current) => (current && current.revision >= next.revision ? current : next));
    };
    const unsubscribe = account.onStartupChanged(apply);
    account.getStartup().then(apply, (error: unknown) => console.error('Startup state unavailable', error));
    return () => {
      active = false;
      unsubscribe();
    };
  }, [account]);
  return startup;
}
