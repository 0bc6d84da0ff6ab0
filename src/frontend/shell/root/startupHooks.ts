/** Hooks that synchronise the page and the main process for the lifetime of the page. */
import { useEffect } from 'react';
import type * as Td from 'tdlib-types';
import type { AccountStartupState } from '../../../shared/account-records';
import { setActiveSyncOrganization } from '../../foundation/clients';
import {
  type FollowSource,
  follow,
  isUserHere,
  onUserPresence,
  retryWithBackoff,
  usePageOnline,
} from '../../foundation/kit';
import { logFailureAs, traceStep } from '../../foundation/observability';
import { installTokenProvider, useAccountLifecycle } from '../../foundation/session';
import { useAccentColorsStore, useSelectedWorkspaceStore, useUserStore } from '../../foundation/stores';
import {
  invokeGetMe,
  onTelegramUpdate,
  telegramClockAhead,
  useTelegramReadyStore,
} from '../../telegram/data';
import { useAppEntryState } from './useAppEntryState';

/** Provides the main process with identity tokens and the network status, which only the page knows. */
export function useConnectivityReporter(): void {
  const online = usePageOnline() !== false;
  useEffect(installTokenProvider, []);
  useEffect(() => {
    window.zulvo.sync.setConnectivity({ online }).catch(() => {}); // only a hint: requests detect a missing network themselves
  }, [online]);
}

/** Follows whether Telegram is ready, and its user. */
export function useStartupState(): void {
  useEffect(() => {
    const { account } = window.zulvo;
    const apply = ({ ready, profile }: AccountStartupState) => {
      useTelegramReadyStore.setState({ telegramReady: ready });
      if (!ready || !profile) return;
      const { user, setUser, setUserId } = useUserStore.getState();
      if (user?.id !== profile.id) setUser(profile as Td.user); // otherwise `useOwnUser` has newer data
      setUserId(String(profile.id));
    };
    const source: FollowSource<AccountStartupState> = {
      subscribe: ({ push }) => account.onStartupChanged(push),
      read: account.getStartup,
      isNewer: (next, held) => next.revision > held.revision,
    };
    return follow(source, apply, logFailureAs('Startup state unavailable')).dispose;
  }, []);
}

/** Keeps the signed-in user's profile current, including changes made on other devices. */
export function useOwnUser(): void {
  const userId = useUserStore((state) => state.user_id);
  const isReady = useTelegramReadyStore((state) => state.telegramReady);
  useEffect(() => {
    if (!userId || !isReady) return;
    const source: FollowSource<Td.user> = {
      subscribe: ({ push }) =>
        onTelegramUpdate('updateUser', { userId: Number(userId) }, ({ user }) => push(user)),
      read: invokeGetMe,
    };
    return follow(source, useUserStore.getState().setUser).dispose;
  }, [userId, isReady]);
}

/** Learns Telegram's time, by which drafts are dated, before a chat is opened. */
export function useTelegramClock(): void {
  const isReady = useTelegramReadyStore((state) => state.telegramReady);
  useEffect(() => {
    if (isReady) void telegramClockAhead();
  }, [isReady]);
}

/** Tells the main process to sync the selected workspace. */
export function useActiveWorkspaceSync(): void {
  const { canEnterApp } = useAppEntryState();
  const workspaceId = useSelectedWorkspaceStore((state) => state.organization?.id);
  useEffect(() => {
    if (!canEnterApp || !workspaceId) return;
    return retryWithBackoff(
      () =>
        traceStep('sync_activate_selected_org', 'sync.set_active_org', () =>
          setActiveSyncOrganization(workspaceId),
        ),
      logFailureAs('Workspace activation failed:'),
    );
  }, [canEnterApp, workspaceId]);
}

/** Reports whether the user is here, once the account is active: the main process refuses it before. */
export function useUserPresenceReporter(): void {
  const { active } = useAccountLifecycle();
  useEffect(() => {
    if (!active) return;
    const report = () => {
      window.zulvo.window.reportVisibility(isUserHere()).catch(() => {}); // refused if the account has just been signed out
    };
    report();
    return onUserPresence(report);
  }, [active]);
}

type AccentColorsUpdate = Td.updateAccentColors | Td.updateProfileAccentColors;

/** Loads Telegram's colours for names and profiles, and keeps them current. */
export function useAccentColors(): void {
  useEffect(() => {
    const apply = (update: AccentColorsUpdate | null | undefined) => {
      if (!update?.colors || !update.available_accent_color_ids) return;
      const { setNameColors, setProfileColors } = useAccentColorsStore.getState();
      if (update._ === 'updateAccentColors') setNameColors(update.colors, update.available_accent_color_ids);
      else setProfileColors(update.colors, update.available_accent_color_ids);
    };
    // Telegram sends them only once, when it starts; the main process stores them for pages loaded later.
    window.zulvo.chats.legacy.invoke('getAccentColors', {}).then(
      (answer) => {
        const kept = answer as Record<string, AccentColorsUpdate | null | undefined>;
        apply(kept.accentColors);
        apply(kept.profileAccentColors);
      },
      () => {}, // names keep their default colours until the next update
    );
    return onTelegramUpdate(['updateAccentColors', 'updateProfileAccentColors'], 'all', apply);
  }, []);
}
