import type { SubscriptionState } from '../realtime/status';

/** The combined state of the streams that the session needs now. */
export function combineSubscriptionStates(states: readonly SubscriptionState[]): SubscriptionState {
  if (states.length === 0) return 'disconnected';
  if (states.every((state) => state === 'connected')) return 'connected';
  return (['error', 'connecting'] as const).find((state) => states.includes(state)) ?? 'disconnected';
}
