/*
 * Shows that Telegram is being linked to the Zulvo account, with an animation and three steps. The
 * step states are fixed: the screen tracks no progress and stays as it is until its parent
 * replaces it. Only the wording of the first step depends on `mode`.
 */
import { pageConfig } from '../../../foundation/config';
import { CircleCheck } from '../../../foundation/icons';
import { Text } from '../../../foundation/ui';
import appLogoImage from '../../logo.svg';
import type { LinkMode } from '../flowState';
import styles from './panels.module.css';
import telegramLogoImage from './telegram-logo.svg';

/**
 * Staggers the start of the particles along the beam. Each delay is also the React key of its
 * particle, so the values must differ.
 */
const PARTICLE_DELAYS_S = [0, 0.5, 1, 1.5];

export function LinkingProgressScreen({ mode }: { mode: LinkMode | null }) {
  // A `mode` of null reads as a new account, like every mode other than `login_reverify`. The
  // state serves as the React key too, so a further step needs a state of its own or another key.
  const steps = [
    { state: 'done', text: mode === 'login_reverify' ? 'Signed in to Zulvo' : 'Zulvo account created' },
    { state: 'active', text: `Verifying with @${pageConfig.authBotUsername}` },
    { state: 'pending', text: 'Syncing your chats' },
  ];
  return (
    <div className={styles.panel} role="status">
      <div className={styles.connection}>
        <img src={telegramLogoImage} alt="Telegram" />
        <div className={styles.beam}>
          {PARTICLE_DELAYS_S.map((delay) => (
            <span key={delay} className={styles.particle} style={{ animationDelay: `${delay}s` }} />
          ))}
        </div>
        <img src={appLogoImage} alt="Zulvo" />
      </div>
      <Text as="h1" variant="h2">
        Linking Telegram to Zulvo
      </Text>
      <Text variant="body-small" color="secondary">
        This usually takes a few seconds.
      </Text>
      <ol className={styles.linkSteps}>
        {steps.map(({ state, text }) => (
          <li key={state} data-state={state} aria-current={state === 'active' ? 'step' : undefined}>
            {state === 'done' ? <CircleCheck size={20} /> : <span className={styles.circle} />}
            {text}
          </li>
        ))}
      </ol>
    </div>
  );
}
