/*
 * Answers requests about reactions to messages and about polls, acting as the account's viewer.
 * Handlers look up the chat and message first, then throw a refusal before they change anything.
 * Reaction changes go through react, while poll changes put a new poll into the stored message's
 * content, emit updatePoll from it and tell the account's mail that the content changed.
 */
import type { Chat } from '../account/chats';
import { countVotes } from '../account/contents';
import { isOrdinary } from '../account/mail';
import { react, reactionKey } from '../account/reacting';
import type { Device } from '../device';
import { activeReactions } from '../reactions';
import { invalid } from '../refusal';
import type { Td } from '../td';
import { type Handlers, ok } from './handlers';
import { findMessage } from './messages';

const available = (emojis: string[]): Td.availableReaction[] =>
  emojis.map((emoji) => ({
    _: 'availableReaction',
    type: { _: 'reactionTypeEmoji', emoji },
    needs_premium: false,
  }));

/** The emoji with which people may react here. */
function allowedIn({ record }: Chat): string[] {
  const allowed = record.available_reactions;
  if (allowed._ === 'chatAvailableReactionsAll') return activeReactions;
  // Types for which reactionKey gives no key drop out here, so the result holds plain keys that
  // can be compared with the key of a request.
  return allowed.reactions.flatMap((type) => reactionKey(type) ?? []);
}

/**
 * Callers that change the poll assign to content.poll, which is why content is returned too; poll
 * remains the value from before the change.
 */
function findPoll(device: Device, request: { readonly chat_id?: number; readonly message_id?: number }) {
  const { chat, message } = findMessage(device, request);
  const { content } = message;
  if (content._ !== 'messagePoll') throw invalid('Message is not a poll');
  return { chat, message, content, poll: content.poll };
}

export const reactionRequests = {
  getMessageAvailableReactions(request, device) {
    const { chat, message } = findMessage(device, request);
    // A message that isn't ordinary gets empty lists, not an error.
    const reactions = isOrdinary(message) ? available(allowedIn(chat)) : [];
    // One list is cut in two at row_size: with 14 reactions and a row_size of 8, the first 8 are
    // top and the other 6 popular. A missing or zero row_size counts as 10.
    return {
      _: 'availableReactions',
      top_reactions: reactions.slice(0, request.row_size || 10),
      recent_reactions: [],
      popular_reactions: reactions.slice(request.row_size || 10),
      allow_custom_emoji: false,
      are_tags: false,
    };
  },

  addMessageReaction({ reaction_type, ...request }, device) {
    const { chat, message } = findMessage(device, request);
    const key = reactionKey(reaction_type);
    // A type without a key is refused with the same error as one that the chat doesn't allow.
    if (!key || !allowedIn(chat).includes(key)) throw invalid("The reaction isn't available for the message");
    react(device.account, chat, message, {
      userId: device.account.viewerId,
      type: reaction_type as Td.ReactionType,
    });
    return ok;
  },

  removeMessageReaction({ reaction_type, ...request }, device) {
    const { chat, message } = findMessage(device, request);
    const mine = message.interaction_info?.reactions?.reactions.find((it) => it.is_chosen);
    // Only the viewer's current reaction can be taken back. If ❤ is chosen and the request names
    // 👍, nothing changes and the answer is still ok.
    if (mine && reactionKey(mine.type) === reactionKey(reaction_type)) {
      react(device.account, chat, message, { userId: device.account.viewerId, type: null });
    }
    return ok;
  },

  getMessageAddedReactions(request, device) {
    const { message } = findMessage(device, request);
    // The entries come from the recent senders of each reaction, so the total counts the senders
    // listed and not the reaction's own counter. No time is kept for a single reaction, so each
    // entry carries the message's date.
    const reactions = (message.interaction_info?.reactions?.reactions ?? [])
      .filter(
        ({ type }) => !request.reaction_type || reactionKey(type) === reactionKey(request.reaction_type),
      )
      .flatMap(({ type, recent_sender_ids }) =>
        recent_sender_ids.map(
          (sender_id): Td.addedReaction => ({
            _: 'addedReaction',
            type,
            sender_id,
            is_outgoing: sender_id._ === 'messageSenderUser' && sender_id.user_id === device.account.viewerId,
            date: message.date,
          }),
        ),
      );
    return { _: 'addedReactions', total_count: reactions.length, reactions, next_offset: '' };
  },

  setPollAnswer({ option_ids = [], ...request }, device) {
    const { chat, content, message, poll } = findPoll(device, request);
    if (poll.is_closed) throw invalid('MESSAGE_POLL_CLOSED');
    // Option ids are positions in the poll's options, so an id past the end finds nothing and is
    // refused.
    if (option_ids.some((id) => !poll.options[id])) throw invalid('Invalid option ID specified');
    const isMultiple = poll.type._ === 'pollTypeRegular' && poll.type.allow_multiple_answers;
    if (option_ids.length > 1 && !isMultiple) throw invalid("Can't choose more than 1 option in the poll");
    const hasVoted = poll.options.some((it) => it.is_chosen);
    // An empty choice withdraws a vote elsewhere, but a quiz refuses that as well, because this
    // check doesn't look at the new choice.
    if (hasVoted && poll.type._ === 'pollTypeQuiz') throw invalid("Can't revote in a quiz");
    // The old vote is taken off before the new one is added. If the viewer moves from an option
    // with 3 votes to one with 2 in a poll of 5 voters, the options become 2 and 3 and the total
    // stays 5 - 1 + 1 = 5. With an empty choice the total falls to 4.
    content.poll = countVotes({
      ...poll,
      total_voter_count: poll.total_voter_count - (hasVoted ? 1 : 0) + (option_ids.length > 0 ? 1 : 0),
      options: poll.options.map((option, place) => {
        const is_chosen = option_ids.includes(place);
        const voter_count = option.voter_count - (option.is_chosen ? 1 : 0) + (is_chosen ? 1 : 0);
        return { ...option, is_chosen, voter_count };
      }),
    });
    device.account.emit({ _: 'updatePoll', poll: content.poll });
    device.account.mail.contentChanged(chat, message);
    return ok;
  },

  stopPoll(request, device) {
    const { chat, content, message, poll } = findPoll(device, request);
    if (!message.is_outgoing && !message.is_channel_post) throw invalid("Poll can't be stopped");
    content.poll = { ...poll, is_closed: true };
    // The message is copied after its poll was closed, so the log entry shows the closed poll.
    device.account.log(chat.group, { _: 'chatEventPollStopped', message: { ...message } });
    device.account.emit({ _: 'updatePoll', poll: content.poll });
    device.account.mail.contentChanged(chat, message);
    return ok;
  },

  getPollVoters({ option_id = 0, ...request }, device) {
    const { poll, message } = findPoll(device, request);
    if (poll.is_anonymous) throw invalid("Poll results can't be received");
    // The viewer is the only voter who can be named. The total below still comes from the option's
    // counter, so it can exceed the length of the list; an unknown option gives zero and no
    // voters.
    const mine = poll.options[option_id]?.is_chosen ? [device.account.viewerId] : [];
    const voters = mine.map(
      (user_id): Td.pollVoter => ({
        _: 'pollVoter',
        voter_id: { _: 'messageSenderUser', user_id },
        date: message.date,
      }),
    );
    return { _: 'pollVoters', total_count: poll.options[option_id]?.voter_count ?? 0, voters };
  },
} satisfies Handlers;
