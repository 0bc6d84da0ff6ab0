import type * as Td from 'tdlib-types';
import { useFollow } from '../../foundation/kit';
import { createStore, useUserStore } from '../../foundation/stores';
import { invokeOrThrow, onTelegramUpdate } from '../data';
import {
  PREMIUM_LIMITS,
  type PremiumFeatureKey,
  type PremiumLimit,
  type PremiumLimitKey,
} from './premiumFeatures';

export const useIsTelegramPremium = (): boolean => useUserStore((state) => state.user?.is_premium ?? false);

interface PremiumPromptState {
  /** The feature that the Premium dialog explains; null while it is closed. */
  activeFeature: PremiumFeatureKey | null;
  show(feature: PremiumFeatureKey): void;
  hide(): void;
}

export const usePremiumPromptStore = createStore<PremiumPromptState>('account', (set) => ({
  activeFeature: null,
  show: (activeFeature) => set({ activeFeature }),
  hide: () => set({ activeFeature: null }),
}));

/** A positive limit; null if the option contains none. */
function limitOf(value: Td.OptionValue | null): number | null {
  // Telegram sends 64-bit numbers as text.
  const limit = value?._ === 'optionValueInteger' ? Number(value.value) : 0;
  return limit > 0 ? limit : null;
}

/** One of Telegram's limits for this account, which TDLib knows without asking the server. Never fails. */
export const loadPremiumOption = async (name: string): Promise<number | null> =>
  limitOf(await invokeOrThrow('getOption', { name }).catch(() => null)); // falls back to the limit in the table

function effectivePremiumLimit(key: PremiumLimitKey, isPremium: boolean, option?: number | null): number {
  if (option && option > 0) return option;
  return isPremium ? PREMIUM_LIMITS[key].premium : PREMIUM_LIMITS[key].free;
}

interface PremiumLimitState {
  /** The limit that applies to this account. */
  max: number;
  free: number;
  premium: number;
  isPremium: boolean;
  feature: PremiumLimit;
}

export function usePremiumLimit(key: PremiumLimitKey): PremiumLimitState {
  const feature = PREMIUM_LIMITS[key];
  const isPremium = useIsTelegramPremium();
  const { value: option } = useFollow(feature.option, {
    subscribe: ({ push }) =>
      onTelegramUpdate(
        'updateOption',
        'all',
        ({ name, value }) => name === feature.option && push(limitOf(value)),
      ),
    read: () => loadPremiumOption(feature.option),
  });
  const max = effectivePremiumLimit(key, isPremium, option);
  return { max, free: feature.free, premium: feature.premium, isPremium, feature };
}
