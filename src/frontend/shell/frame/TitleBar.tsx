/*
 * Lays out the title bar in two groups, with the workspace switcher in the first. The switcher,
 * the operation reports and the notifications appear only once the Telegram store reports ready,
 * while the feedback button does not wait for it. The help menu is left out on the production
 * channel.
 */
import { isProductionChannel } from '../../foundation/config';
import { lazyScreen } from '../../foundation/ui';
import { useTelegramReadyStore } from '../../telegram/data';
import { FeedbackButton } from './FeedbackButton';
import { HelpMenu } from './HelpMenu';
import { OperationReportsButton } from './OperationReportsButton';
import styles from './TitleBar.module.css';

/**
 * The import sits inside the function, so loading the title bar does not by itself load the
 * switcher's module.
 */
const WorkspaceSwitcherButton = lazyScreen(
  async () => (await import('../switcher')).WorkspaceSwitcherButton,
  null,
);
const WorkspaceNotificationsButton = lazyScreen(
  async () => (await import('./WorkspaceNotificationsButton')).WorkspaceNotificationsButton,
  null,
);

/**
 * Evaluated once at load; the platform is read only if the user agent is empty.
 */
const isMac = /mac/i.test(navigator.userAgent || navigator.platform);

/** The bar above all routes, with the controls that do not belong to a screen. */
export function TitleBar() {
  const telegramReady = useTelegramReadyStore((state) => state.telegramReady);
  return (
    <header className={styles.bar} data-platform={isMac ? 'mac' : undefined}>
      <div className={styles.group}>{telegramReady && <WorkspaceSwitcherButton />}</div>
      <div className={styles.group}>
        <FeedbackButton />
        {telegramReady && <OperationReportsButton />}
        {telegramReady && <WorkspaceNotificationsButton />}
        {!isProductionChannel && <HelpMenu />}
      </div>
    </header>
  );
}
