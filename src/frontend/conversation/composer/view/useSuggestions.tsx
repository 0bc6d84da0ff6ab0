import type { RefObject } from 'react';
import type * as Td from 'tdlib-types';
import { fullName } from '../../../foundation/format';
import { useAnnouncement } from '../../../foundation/kit';
import type { CustomEmojiChoice, RichTextAreaHandle } from '../editor';
import { EmojiSuggestionStrip, suggestedEmoji } from '../picker';
import type { ComposerSender } from '../sending';
import type { KeyedList } from './composerKeys';
import { MentionList, mentionText } from './suggestionLists';
import { useCompletions } from './useCompletions';

interface SuggestionsInput {
  chat: Td.chat;
  text: string;
  editor: RefObject<RichTextAreaHandle | null>;
  sender: ComposerSender;
}

/** The members or emoji suggested for the word at the caret: the list, and its keyboard handling. */
export function useSuggestions({ chat, text, editor, sender }: SuggestionsInput) {
  const { mentions, emoji, onTyped, onCaretChange } = useCompletions(chat, text);

  function pickEmoji(picked: string | CustomEmojiChoice | null) {
    if (emoji && picked && editor.current?.completeEmojiShortcode(emoji, picked))
      sender.noteEmojiUsed(picked);
    emoji?.dismiss();
  }

  function pickMember(index: number) {
    if (!mentions) return;
    editor.current?.replaceBeforeCaret(mentions.query.length + 1, mentionText(mentions.items[index]!));
    mentions.dismiss();
  }

  const keyed: KeyedList | null = emoji
    ? { ...emoji, isRow: true, pick: (index) => pickEmoji(suggestedEmoji(emoji.items[index]!)) }
    : mentions && { ...mentions, isRow: false, pick: pickMember };

  const offeredEmoji = emoji?.items[emoji.activeIndex];
  const offeredMember = mentions?.items[mentions.activeIndex];
  const offered =
    offeredEmoji?.kind === 'custom'
      ? offeredEmoji.sticker.emoji
      : (offeredEmoji?.emoji ?? fullName(offeredMember));
  // The focus stays in the text, so a screen reader does not notice the list by itself.
  useAnnouncement(offered && `Enter inserts ${offered}`);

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
    </>
  );
  return { keyed, list, onTyped, onCaretChange };
}
