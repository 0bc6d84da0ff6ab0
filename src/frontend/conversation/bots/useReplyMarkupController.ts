import { useMemo } from 'react';
import type * as Td from 'tdlib-types';
import { useStore } from 'zustand';
import { useLatest } from '../../foundation/kit';
import { composerDraftKey } from '../../foundation/stores';
import type { FooterBots } from '../composer';
import { BotButtons } from './botButtons';
import { findActiveReplyKeyboard } from './replyKeyboard';
import { useBotCommands } from './useBotCommands';

export interface ReplyMarkupInput {
  chat: Td.chat | null | undefined;
  /** The loaded history, newest first. */
  messages: ReadonlyArray<Td.message | null | undefined>;
  myId: number | null | undefined;
  /** Whether the other user of the private chat is a bot. */
  isBotChat: boolean;
  /** The same values that the footer receives: the topic to send to, and the topic whose draft is open. */
  messageThreadId?: number | null;
  draftTopicThreadId?: number | null;
  onOpenUser(userId: number): void;
}

/** Each member keeps its identity until its content changes. */
export interface ReplyMarkupController {
  /** For the message list. */
  inlineKeyboard: {
    pendingButtonId: string | null;
    onButtonClick(messageId: number, button: Td.inlineKeyboardButton, key: string): void;
  };
  /** For `ChatFooter`. */
  footer: FooterBots;
  /** For `BotPromptDialogs`. */
  buttons: BotButtons;
}

/**
 * The keyboards and commands of a chat's bots. Prompts and notices are closed when the chat or topic changes.
 */
export function useReplyMarkupController(input: ReplyMarkupInput): ReplyMarkupController {
  const { chat, messages, myId, messageThreadId, onOpenUser } = input;
  const chatId = chat?.id ?? 0;
  const draftKey = composerDraftKey(chatId, input.draftTopicThreadId);
  const botUserId = input.isBotChat && chat?.type._ === 'chatTypePrivate' ? chat.type.user_id : null;

  const keyboard = useMemo(() => {
    // The history may still be that of the previous chat.
    const isOfThisChat = messages.find(Boolean)?.chat_id === chatId;
    return isOfThisChat ? findActiveReplyKeyboard(messages, myId) : null;
  }, [messages, myId, chatId]);

  const target = { chatId, messageThreadId };
  const isGroup = chat?.type._ !== 'chatTypePrivate';
  const keyboardTarget = { ...target, replyToMessageId: isGroup ? keyboard?.messageId : undefined };
  const context = useLatest({ target, keyboardTarget, draftKey, keyboard, onOpenUser });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the draft key names the chat and topic that it serves
  const buttons = useMemo(() => new BotButtons(() => context.current), [draftKey]);
  const pendingButtonId = useStore(buttons.state, (state) => state.pendingButtonId);
  const hiddenKeyboardId = useStore(buttons.state, (state) => state.hiddenKeyboardId);
  const activeReplyKeyboard = keyboard && keyboard.messageId !== hiddenKeyboardId ? keyboard : null;
  const botCommands = useBotCommands(chat, botUserId);

  const inlineKeyboard = useMemo<ReplyMarkupController['inlineKeyboard']>(
    () => ({ pendingButtonId, onButtonClick: (...press) => void buttons.pressInline(...press) }),
    [buttons, pendingButtonId],
  );
  const footer = useMemo<FooterBots>(
    () => ({
      activeReplyKeyboard,
      botCommands,
      onReplyKeyboardButtonTap: (button) => void buttons.pressKey(button),
      hideReplyKeyboard: () => buttons.hideKeyboard(),
      onSelectBotCommand: ({ command }) => void buttons.sendText(`/${command}`),
      onStart() {
        if (botUserId !== null) void buttons.start(botUserId);
      },
    }),
    [buttons, activeReplyKeyboard, botCommands, botUserId],
  );
  return { inlineKeyboard, footer, buttons };
}
