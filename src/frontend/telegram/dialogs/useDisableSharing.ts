/*
 * Keeps a local copy of a chat's protection flag and derives the menu option from it. The flag
 * comes from the given chat, then changes through Telegram's updates and the user's own toggles. A
 * toggle is shown before Telegram answers and taken back if the request fails, unless another chat
 * has been opened by then.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { useFollow } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { useUserStore } from '../../foundation/stores';
import { invokeOrThrow, parseRawJson, readUsers, useTelegramUpdate } from '../data';
import {
  disableSharingLabel,
  disableSharingStep,
  isDisableSharingAvailable,
  useIsTelegramPremium,
  usePremiumPromptStore,
} from '../preferences';

interface DisableSharingOption {
  visible: boolean;
  label: string;
  onToggle(): void;
}

type SharedChat = Pick<Td.chat, 'id' | 'type'> & Partial<Pick<Td.chat, 'has_protected_content'>>;

/** An unknown partner is treated as a person; Telegram refuses the change if that is wrong. */
function useIsBot(userId: number | undefined): boolean {
  const { value: rows } = useFollow(userId, { read: () => readUsers(userId ? [userId] : []) });
  // A missing row or type gives undefined, which differs from 'userTypeBot' and so yields false.
  return parseRawJson<Td.user>(rows?.[0]?.rawJson)?.type?._ === 'userTypeBot';
}

/** The menu option that protects a private chat's content from being forwarded, saved and copied. */
export function useDisableSharing(chat: SharedChat | null | undefined): DisableSharingOption {
  const chatId = chat?.id;
  const given = chat?.has_protected_content ?? false;
  const [state, setState] = useState({ chatId, given, isProtected: given });
  // Setting state while rendering makes React render again before it paints, so the old chat's
  // label does not flash. It also drops the local value whenever the given flag changes.
  if (state.chatId !== chatId || state.given !== given) setState({ chatId, given, isProtected: given });
  // A refusal that arrives after another chat was opened must not affect that chat.
  const show = (isProtected: boolean) =>
    setState((now) => (now.chatId === chatId ? { ...now, isProtected } : now));
  useTelegramUpdate('updateChatHasProtectedContent', chatId ? { chatId } : null, (update) =>
    show(update.has_protected_content),
  );

  const partnerId = chat?.type._ === 'chatTypePrivate' ? chat.type.user_id : undefined;
  const isBot = useIsBot(partnerId);
  // The store keeps the id as a string and Telegram gives a number, so a direct comparison would
  // never match.
  const isSelf = useUserStore(({ user_id }) => user_id === String(partnerId));
  const isPremium = useIsTelegramPremium();

  return {
    visible: isDisableSharingAvailable(chat?.type._, isBot, isSelf),
    label: disableSharingLabel(state.isProtected),
    onToggle() {
      const step = disableSharingStep(state.isProtected, isPremium);
      // getState reads the store without subscribing this hook to it.
      if (step.kind === 'premiumPrompt') return usePremiumPromptStore.getState().show('disableSharing');
      show(step.isProtected);
      invokeOrThrow('toggleChatHasProtectedContent', {
        chat_id: chatId,
        has_protected_content: step.isProtected,
      }).catch((error: unknown) => {
        // The step was a switch to the opposite value, so its negation is the state from before
        // the toggle.
        show(!step.isProtected);
        logFailure('useDisableSharing: toggle failed', error);
      });
    },
  };
}
