import type { PowerEventType } from '../../platform/shell';
import { type Clock, systemClock } from '../../shared/concurrency';

/** Why the program quits. */
export type QuitTrigger =
  | 'last-window-closed'
  | 'fatal-startup'
  | 'squirrel-startup'
  | 'user-request'
  | 'explicit-sign-out'
  | 'integrity-restart'
  | 'update-install'
  | 'update-required-failure'
  | 'os-shutdown'
  | 'os-session-end';

/** `session-end`: the end of the user's session, as Windows reports it to a window. */
export type PowerEvent = PowerEventType | 'session-end';

/** As it is logged; an age is -1 when nothing was recorded. */
export interface QuitContext {
  source: QuitTrigger | 'unknown';
  source_age_ms: number;
  last_power_event: PowerEvent | 'none';
  power_event_age_ms: number;
  ppid: number;
}

/** A trigger older than this no longer explains a quit. */
const RELEVANCE_MS = 30_000;

const triggersOfPowerEvents: Partial<Record<PowerEvent, QuitTrigger>> = {
  shutdown: 'os-shutdown',
  'session-end': 'os-session-end',
};

/** Remembers what first made the program quit, and the system's last power event. */
export class QuitTriggerTracker {
  private trigger: { type: QuitTrigger; atMs: number } | null = null;
  private lastPowerEvent: { type: PowerEvent; atMs: number } | null = null;

  constructor(private readonly clock: Pick<Clock, 'now'> = systemClock) {}

  /** Only the first mark of a run counts. */
  mark(type: QuitTrigger): void {
    this.trigger ??= { type, atMs: this.clock.now() };
  }

  /** For a quit that nothing else has explained. */
  markUserRequestIfUnknown(): void {
    this.mark('user-request');
  }

  recordPowerEvent(type: PowerEvent): void {
    this.lastPowerEvent = { type, atMs: this.clock.now() };
    const trigger = triggersOfPowerEvents[type];
    if (trigger) this.mark(trigger);
  }

  describeQuitContext(): QuitContext {
    const now = this.clock.now();
    const ageOf = (event: { atMs: number } | null) => (event ? Math.max(0, now - event.atMs) : -1);
    const age = ageOf(this.trigger);
    return {
      source: this.trigger && age <= RELEVANCE_MS ? this.trigger.type : 'unknown',
      source_age_ms: age,
      last_power_event: this.lastPowerEvent?.type ?? 'none',
      power_event_age_ms: ageOf(this.lastPowerEvent),
      ppid: process.ppid,
    };
  }
}
