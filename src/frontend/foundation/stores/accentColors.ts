/*
 * Holds Telegram's accent colours for names and profiles, each as a lookup by id beside the ids on
 * offer. A reset of the `telegram` scope empties it; a reset of `account` alone does not.
 */
import type * as Td from 'tdlib-types';
import { createStore } from './createStore';

interface AccentColorsState {
  /** By colour id. */
  nameColors: Record<number, Td.accentColor>;
  profileColors: Record<number, Td.profileAccentColor>;
  /** The colours that the user may choose from. */
  availableNameColorIds: readonly number[];
  availableProfileColorIds: readonly number[];
  setNameColors(colors: readonly Td.accentColor[], availableIds: readonly number[]): void;
  setProfileColors(colors: readonly Td.profileAccentColor[], availableIds: readonly number[]): void;
}

/**
 * If an id occurs twice, the later colour wins.
 */
function byId<Color extends { id: number }>(colors: readonly Color[]): Record<number, Color> {
  return Object.fromEntries(colors.map((color) => [color.id, color]));
}

export const useAccentColorsStore = createStore<AccentColorsState>('telegram', (set) => ({
  nameColors: {},
  profileColors: {},
  availableNameColorIds: [],
  availableProfileColorIds: [],
  // Replaces colours and ids in one update, so subscribers never see a new list with old colours.
  setNameColors: (colors, ids) => set({ nameColors: byId(colors), availableNameColorIds: ids }),
  setProfileColors: (colors, ids) => set({ profileColors: byId(colors), availableProfileColorIds: ids }),
}));
