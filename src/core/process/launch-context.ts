/*
 * Writes one record of how the process was started, then turns power events, and on Windows the
 * end of a window's session, into log records. Both kinds of event go through `record`, which
 * tells the quit-trigger tracker first, so that a later quit can be explained by them. The
 * returned function undoes the subscriptions gathered in `stops`.
 */
import type { DesktopShell, PowerEventType, ShellWindow, Undo } from '../../platform/shell';
import type { StructuredLogger } from '../../shared/log-record';
import { undoAll } from '../../shared/undo';
import type { PowerEvent, QuitTriggerTracker } from './quit-triggers';

const powerEvents: PowerEventType[] = ['suspend', 'resume', 'shutdown', 'lock-screen', 'unlock-screen'];

export interface LaunchContextOptions {
  shell: Pick<DesktopShell, 'app' | 'windows' | 'power'>;
  logger: StructuredLogger;
  quitTriggers: QuitTriggerTracker;
}

/** Logs how the program was started, and from then on the system's power and session events. */
export function logLaunchContext({ shell, logger, quitTriggers }: LaunchContextOptions): Undo {
  logger.info('app.launch_context', {
    pid: process.pid,
    ppid: process.ppid,
    ...describeLoginItem(shell.app),
  });
  const record = (type: PowerEvent) => {
    quitTriggers.recordPowerEvent(type);
    logger.info('app.power_event', { power_event: type });
  };
  const stops = watchPower(shell.power, record);
  if (shell.app.platform === 'win32') {
    const watch = (window: ShellWindow) => {
      // The listener removes itself at its first report, so one window gives at most one record,
      // while two windows give two.
      const stop = window.on('session-end', () => {
        stop();
        record('session-end');
      });
    };
    // Covers the windows that are already open; the `window-created` subscription covers those
    // opened later.
    shell.windows.all().forEach(watch);
    stops.push(shell.app.on('window-created', watch));
  }
  return undoAll(stops);
}

function describeLoginItem(app: DesktopShell['app']) {
  if (app.platform === 'linux') return {};
  try {
    const item = app.loginItem();
    return item ? { opened_at_login: item.openedAtLogin, open_at_login_enabled: item.openAtLogin } : {};
  } catch {
    return {}; // the system does not say
  }
}

function watchPower(power: DesktopShell['power'], record: (type: PowerEvent) => void): Undo[] {
  try {
    return powerEvents.map((type) => power.on(type, () => record(type)));
  } catch {
    return []; // without power events a quit may stay unexplained, nothing more
  }
}
