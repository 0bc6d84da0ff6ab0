/*
 * Joins the completions for the typed text to the editor, the keyboard and a screen reader.
 * `useCompletions` finds emoji, members or commands; from these the hook builds `list` to be shown
 * and `keyed` to be worked by keys. Both end in the same pick functions, except that a command
 * clicked in the list is sent in either send mode. The caller must pass `onTyped` and
 * `onCaretChange` on, as they come straight from `useCompletions`.
 */
import type { RefObject } from 'react';
import type * as Td from 'tdlib-types';
import type { SendMode } from '../../../../shared/preferences';
import { fullName } from '../../../foundation/format';
import { useAnnouncement } from '../../../foundation/kit';
import { botCommandText } from '../../../telegram/content';
import type { CustomEmojiChoice, RichTextAreaHandle } from '../editor';
import { EmojiSuggestionStrip, suggestedEmoji } from '../picker';
import type { ComposerSender } from '../sending';
import type { BotCommand } from './botCommands';
import type { KeyedList } from './composerKeys';
import { BotCommandList, MentionList, mentionText } from './suggestionLists';
import { useCompletions } from './useCompletions';

interface SuggestionsInput {
  chat: Td.chat;
  text: string;
  editor: RefObject<RichTextAreaHandle | null>;
  sender: ComposerSender;
  botCommands: readonly BotCommand[];
  sendMode: SendMode;
  sendCommand(command: BotCommand): void;
}

/** What is suggested for the word at the caret: the list, and its keyboard handling. */
export function useSuggestions({ chat, text, editor, sender, botCommands, ...input }: SuggestionsInput) {
  const { mentions, emoji, commands, onTyped, onCaretChange } = useCompletions(chat, text, botCommands);

  function pickEmoji(picked: string | CustomEmojiChoice | null) {
    if (emoji && picked && editor.current?.completeEmojiShortcode(emoji, picked))
      sender.noteEmojiUsed(picked);
    emoji?.dismiss();
  }

  function pickMember(index: number) {
    if (!mentions) return;
    // The query leaves out the sign typed before it, so one character more is replaced.
    editor.current?.replaceBeforeCaret(mentions.query.length + 1, mentionText(mentions.items[index]!));
    mentions.dismiss();
  }

  function completeCommand(index: number) {
    if (!commands) return;
    // Replaces as many characters as the whole text has, not just a word; the space lets arguments
    // follow at once.
    editor.current?.replaceBeforeCaret(text.length, `${botCommandText(commands.items[index]!)} `);
    commands.dismiss();
  }

  const sendsByEnter = input.sendMode === 'enter';
  const keyedCommands: KeyedList | null = commands && {
    ...commands,
    isRow: false,
    pick: (index) => (sendsByEnter ? input.sendCommand(commands.items[index]!) : completeCommand(index)),
    complete: completeCommand,
  };
  // Only one list gets the keys: emoji come before members, and members before commands.
  const keyed: KeyedList | null = emoji
    ? { ...emoji, isRow: true, pick: (index) => pickEmoji(suggestedEmoji(emoji.items[index]!)) }
    : mentions
      ? { ...mentions, isRow: false, pick: pickMember }
      : keyedCommands;

  const offeredEmoji = emoji?.items[emoji.activeIndex];
  const offeredMember = mentions?.items[mentions.activeIndex];
  const offered =
    offeredEmoji?.kind === 'custom'
      ? offeredEmoji.sticker.emoji
      : (offeredEmoji?.emoji ?? fullName(offeredMember));
  // A negative index means that no command is highlighted yet. With -1, the first command is
  // announced as what Tab inserts; from 0 on, the announcement tells what Enter does in the
  // current send mode.
  const commandOffer = (index: number) => {
    const effect = index < 0 ? 'Tab inserts' : sendsByEnter ? 'Enter sends' : 'Enter inserts';
    return `${effect} ${botCommandText(commands!.items[Math.max(index, 0)]!)}`;
  };
  // The focus stays in the text, so a screen reader does not notice the list by itself.
  useAnnouncement(commands ? commandOffer(commands.activeIndex) : offered && `Enter inserts ${offered}`);

  const list = (
    <>
      {emoji && (
        <EmojiSuggestionStrip
          query={emoji.query}
          suggestions={emoji.items}
          activeIndex={emoji.activeIndex}
          onHover={emoji.setActiveIndex}
          onSelect={pickEmoji}
        />
      )}
      {mentions && <MentionList mentions={mentions} onPick={pickMember} />}
      {commands && (
        <BotCommandList
          commands={commands.items}
          activeIndex={commands.activeIndex}
          onSelect={input.sendCommand}
        />
      )}
    </>
  );
  return { keyed, list, onTyped, onCaretChange };
}
