import type * as Td from 'tdlib-types';
import { create } from 'zustand';
import {
  type GridContexts,
  type GridUsers,
  type MembershipGridContext,
  type MembershipGridRow,
  mergeGridUsers,
} from './gridContext';

interface MembershipGridState {
  /** The member lists, by `membershipScopeKey`. */
  contexts: GridContexts;
  /** The Telegram users of all lists. */
  usersById: GridUsers;
}

export const useMembershipGridStore = create<MembershipGridState>(() => ({ contexts: {}, usersById: {} }));

export function getGridContext(key: string): MembershipGridContext | undefined {
  return useMembershipGridStore.getState().contexts[key];
}

/** Changes fields of a list; does nothing if there is no list for the key. */
export function changeGridContext(
  key: string,
  change: (context: MembershipGridContext) => Partial<MembershipGridContext>,
): void {
  useMembershipGridStore.setState((state) => {
    const context = state.contexts[key];
    return context ? { contexts: { ...state.contexts, [key]: { ...context, ...change(context) } } } : state;
  });
}

/** Hides a member at once. After removing the mark, the member reappears only with the next read. */
export function setGridTombstone(key: string, userId: string | number, on: boolean): void {
  const id = String(userId);
  changeGridContext(key, ({ tombstones: { [id]: _mark, ...others }, orderedUserIds }) =>
    on
      ? {
          tombstones: { ...others, [id]: true },
          orderedUserIds: orderedUserIds.filter((other) => other !== id),
        }
      : { tombstones: others },
  );
}

export function cacheGridUsers(users: ReadonlyMap<string | number, Td.user | null>): void {
  useMembershipGridStore.setState((state) => {
    const usersById = mergeGridUsers(state.usersById, users);
    return usersById === state.usersById ? state : { usersById };
  });
}

type UserId = string | number | null | undefined;

export function useGridMembership(key: string, userId: UserId): MembershipGridRow | null {
  return useMembershipGridStore(
    (state) => (userId && state.contexts[key]?.membershipsByUserId[userId]) || null,
  );
}

export function useGridUser(userId: UserId): Td.user | null {
  return useMembershipGridStore((state) => (userId && state.usersById[userId]) || null);
}
