import type { SubscriptionState } from '../realtime/status';

/** How the streams stand that the session needs now, taken together. */
export function combineSubscriptionStates(states: readonly SubscriptionState[]): SubscriptionState {
  if (states.length === 0) return 'disconnected';
  if (states.every((state) => state === 'connected')) return 'connected';
  return (['error', 'connecting'] as const).find((state) => states.includes(state)) ?? 'disconnected';
}
