/*
 * Shows how the account stands while the app starts: a picture, a greeting and a status line.
 * useStartup merges the answer to one request with the events that follow into a single state, and
 * StartScreen derives all it shows from that state on each render.
 */
import { useEffect, useState } from 'react';
import type { ZulvoBridge } from '../../core/bridge/bridge';
import type { AnswerOf } from '../../core/bridge/contract';
import { AvatarTelegram, type AvatarUser } from '../foundation/avatars';
import { Badge, type BadgeProps, Text } from '../foundation/ui';
import logo from './logo.svg';
import styles from './StartScreen.module.css';

type Startup = AnswerOf<'account:getStartup'>;

const PICTURE_SIZE_PX = 88;

/** What each state of the account means to its owner, and the colour of its dot. */
const standings: Record<Startup['lifecycle']['state'], [text: string, tone: BadgeProps['variant']]> = {
  locked: ['No account is open.', 'neutral'],
  active: ['Your account is open.', 'secondary'],
  'blocked-mismatch': ['Another account is still stored on this device.', 'warning'],
  resetting: ['The account is being cleared from this device.', 'warning'],
  'shutting-down': ['Zulvo is closing.', 'neutral'],
};

export interface StartScreenProps {
  /**
   * Asks for just the two methods in use, so a test can pass a small plain object.
   */
  account: Pick<ZulvoBridge['account'], 'getStartup' | 'onStartupChanged'>;
}

/** Greets the user and tells how the account stands. */
export function StartScreen({ account }: StartScreenProps) {
  const startup = useStartup(account);
  // No state has arrived yet while startup is null, which is the case on the first render.
  const [text, tone] = startup ? standings[startup.lifecycle.state] : ['Starting…', 'neutral' as const];
  // The profile counts only once the state is ready. Until then the logo and the app's name are
  // shown, even if a profile is present.
  const user = startup?.ready ? (startup.profile as AvatarUser | null) : null;
  return (
    <main className={styles.screen}>
      <div className={styles.greeting}>
        <div className={styles.picture}>
          {user ? (
            <AvatarTelegram user={user} size={PICTURE_SIZE_PX} />
          ) : (
            <img src={logo} alt="" width={PICTURE_SIZE_PX} height={PICTURE_SIZE_PX} />
          )}
        </div>
        <Text variant="h1" className={styles.title}>
          {user?.first_name ? `Hello, ${user.first_name}` : 'Zulvo'}
        </Text>
        <Text color="secondary" role="status" className={styles.status}>
          <Badge dot variant={tone} />
          {text}
        </Text>
      </div>
    </main>
  );
}

/** The newest start-up state; the answer and the events race, and the highest revision wins. */
function useStartup(account: StartScreenProps['account']): Startup | null {
  const [startup, setStartup] = useState<Startup | null>(null);
  useEffect(() => {
    // Compares with the current state inside the updater, because the closure would only know the
    // state of its own render. With revision 3 in place, an answer of revision 2 or a second 3 is
    // ignored.
    const apply = (next: Startup) =>
      setStartup((current) => (current && current.revision >= next.revision ? current : next));
    // Subscribes before asking, so that a change between the two steps is not missed.
    const unsubscribe = account.onStartupChanged(apply);
    // A failed request is only logged; the screen keeps its present text until an event brings a
    // state.
    account.getStartup().then(apply, (error: unknown) => console.error('Startup state unavailable', error));
    return unsubscribe;
  }, [account]);
  return startup;
}
