import { useMemo, useState } from 'react';
import type * as Td from 'tdlib-types';
import { useFollow, useSearch } from '../../../foundation/kit';
import { filterMentionCandidates } from '../../../telegram/content';
import { lookupAllMembers, searchMembersByName } from '../../../telegram/data';
import { useIsTelegramPremium } from '../../../telegram/preferences';
import { findCommand, findEmojiShortcode, findMention, isSameQuery, type TypedQuery } from '../editor';
import { loadEmojiSuggestions } from '../picker';
import { type BotCommand, matchBotCommands } from './botCommands';

/** The suggestions for the word at the caret. */
export interface Completion<Item> extends TypedQuery {
  /** Never empty. */
  items: readonly Item[];
  /** Whether the items belong to the current query, not to a previous one. */
  isCurrent: boolean;
  /** -1 if none is marked, as no command is at first. */
  activeIndex: number;
  setActiveIndex(index: number): void;
  dismiss(): void;
}

const SEARCH_DELAY_MS = 120;
const MAX_SHOWN_MENTIONS = 5;

/**
 * Members for "@", emoji for a shortcode and commands for the start of one. Only typing opens the suggestions; moving the caret closes them.
 */
export function useCompletions(chat: Td.chat, text: string, botCommands: readonly BotCommand[]) {
  const isPremium = useIsTelegramPremium();
  const mention = useTypedQuery(findMention, text);
  const shortcode = useTypedQuery(findEmojiShortcode, text);
  const command = useTypedQuery(findCommand, text, -1);

  const { value: allMembers } = useFollow(chat.type._ === 'chatTypeBasicGroup' ? chat.id : null, {
    read: () => lookupAllMembers(chat),
  });
  const foundMembers = useSearch(
    chat.type._ === 'chatTypeSupergroup' ? mention.query : null,
    SEARCH_DELAY_MS,
    async (query) => ({ query, members: await searchMembersByName(chat, query) }),
  );
  const filteredMembers = useMemo(() => {
    if (mention.query === null) return [];
    // Telegram knows more spellings of a name, so its finds are narrowed only while somebody types on.
    if (foundMembers?.query === mention.query) return foundMembers.members;
    return filterMentionCandidates(allMembers ?? foundMembers?.members ?? [], mention.query);
  }, [allMembers, foundMembers, mention.query]);
  const suggestions = useSearch(shortcode.query, SEARCH_DELAY_MS, async (query) => ({
    query,
    items: await loadEmojiSuggestions(query, isPremium),
  }));

  return {
    mentions: mention.offer(filteredMembers.slice(0, MAX_SHOWN_MENTIONS)),
    emoji: shortcode.offer(suggestions?.items ?? [], suggestions?.query === shortcode.query),
    commands: command.offer(matchBotCommands(botCommands, text).matching),
    onTyped(typedText: string, caret: number) {
      mention.onTyped(typedText, caret);
      shortcode.onTyped(typedText, caret);
      command.onTyped(typedText, caret);
    },
    onCaretChange(caret: number | null) {
      mention.onCaretChange(caret);
      shortcode.onCaretChange(caret);
      command.onCaretChange(caret);
    },
  };
}

function useTypedQuery(
  find: (text: string, caret: number) => TypedQuery | null,
  text: string,
  firstActiveIndex = 0,
) {
  const [held, setHeld] = useState<(TypedQuery & { text: string; activeIndex: number }) | null>(null);
  // Sending or editing replaces the text without a keystroke.
  const typed = held?.text === text ? held : null;
  const dismiss = () => setHeld(null);

  return {
    query: typed?.query ?? null,
    onTyped(typedText: string, caret: number) {
      const found = find(typedText, caret);
      setHeld(found && { ...found, text: typedText, activeIndex: firstActiveIndex });
    },
    onCaretChange(caret: number | null) {
      setHeld((last) => (last && caret !== null && isSameQuery(last, find(last.text, caret)) ? last : null));
    },
    offer<Item>(items: readonly Item[], isCurrent = true): Completion<Item> | null {
      if (!typed || items.length === 0) return null;
      const { query, start } = typed;
      const activeIndex = Math.min(typed.activeIndex, items.length - 1);
      function setActiveIndex(index: number): void {
        if (index !== activeIndex) setHeld((last) => last && { ...last, activeIndex: index });
      }
      return { query, start, items, isCurrent, activeIndex, setActiveIndex, dismiss };
    },
  };
}
