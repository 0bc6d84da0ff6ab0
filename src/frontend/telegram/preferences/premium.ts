import { useFollow } from '../../foundation/kit';
import { createStore, registerReset, useUserStore } from '../../foundation/stores';
import { invokeOrThrow } from '../data';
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

const premiumOptionCache = new Map<string, Promise<number | null>>();
registerReset('cache', () => premiumOptionCache.clear());

async function readPositiveOption(name: string): Promise<number | null> {
  const option = await invokeOrThrow('getOption', { name }).catch(() => null); // the table's limit stands in
  // Telegram sends 64-bit numbers as text.
  const value = option?._ === 'optionValueInteger' ? Number(option.value) : 0;
  return value > 0 ? value : null;
}

/** One of Telegram's limits for this account, asked for once; null when Telegram names none. Never fails. */
export function loadPremiumOption(name: string): Promise<number | null> {
  const option = premiumOptionCache.get(name) ?? readPositiveOption(name);
  premiumOptionCache.set(name, option);
  return option;
}

function effectivePremiumLimit(key: PremiumLimitKey, isPremium: boolean, option?: number | null): number {
  if (option && option > 0) return option;
  return isPremium ? PREMIUM_LIMITS[key].premium : PREMIUM_LIMITS[key].free;
}

export interface PremiumLimitState {
  /** The limit that holds for this account. */
  max: number;
  free: number;
  premium: number;
  isPremium: boolean;
  feature: PremiumLimit;
}

export function usePremiumLimit(key: PremiumLimitKey): PremiumLimitState {
  const feature = PREMIUM_LIMITS[key];
  const isPremium = useIsTelegramPremium();
  const { value: option } = useFollow(feature.option, { read: () => loadPremiumOption(feature.option) });
  const max = effectivePremiumLimit(key, isPremium, option);
  return { max, free: feature.free, premium: feature.premium, isPremium, feature };
}
