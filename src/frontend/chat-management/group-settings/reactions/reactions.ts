import type * as Td from 'tdlib-types';

export type ReactionMode = 'all' | 'some' | 'none';

export interface ReactionChoice {
  mode: ReactionMode;
  /** The plain emoji, in the order in which they were chosen. */
  selected: readonly string[];
}

/** The most different reactions that Telegram allows on a message. */
const MAX_REACTION_COUNT = 11;

const listed = (available: Td.ChatAvailableReactions | undefined) =>
  available?._ === 'chatAvailableReactionsSome' ? available.reactions : [];

export function reactionChoiceOf(available: Td.ChatAvailableReactions | undefined): ReactionChoice {
  if (available?._ !== 'chatAvailableReactionsSome') return { mode: 'all', selected: [] };
  return {
    mode: available.reactions.length > 0 ? 'some' : 'none',
    selected: available.reactions.flatMap((reaction) =>
      reaction._ === 'reactionTypeEmoji' ? reaction.emoji : [],
    ),
  };
}

/** The setting to send: it keeps the chat's limit, and the custom and paid reactions, which are not shown. */
export function availableReactionsFor(
  { mode, selected }: ReactionChoice,
  current: Td.ChatAvailableReactions | undefined,
): Td.ChatAvailableReactions {
  const max_reaction_count = current?.max_reaction_count || MAX_REACTION_COUNT;
  if (mode === 'all') return { _: 'chatAvailableReactionsAll', max_reaction_count };
  if (mode === 'none') return { _: 'chatAvailableReactionsSome', reactions: [], max_reaction_count };
  const reactions = [
    ...selected.map((emoji) => ({ _: 'reactionTypeEmoji', emoji }) as const),
    ...listed(current).filter((reaction) => reaction._ !== 'reactionTypeEmoji'),
  ];
  return { _: 'chatAvailableReactionsSome', reactions, max_reaction_count };
}
