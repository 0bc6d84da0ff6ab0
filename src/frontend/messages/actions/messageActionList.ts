/*
 * Decides which actions a message's menu offers, from facts that the caller has gathered; nothing
 * here asks Telegram or carries out an action. messageActionList runs the rule of each record in
 * ACTIONS against one ActionFacts. Where a rule reads a right from the message properties, that
 * answer counts, and until they have loaded a default drawn from the chat, the message or the
 * user's own status takes its place. The result can therefore change once the properties arrive,
 * and has to be computed again then.
 */
import type * as Td from 'tdlib-types';
import {
  canDeleteMessage,
  canPinMessage,
  canReportMessage,
  hasMessageText,
  isChannelChat,
  isMediaMessage,
  messageForumTopicId,
} from '../../telegram/data';
import { isPicture } from '../../telegram/media';
import { canRetryFailedSend } from '../../telegram/sending';
import type { RowChat } from '../bubble';

/** The mention or link under the pointer. */
export type EntityTarget = { kind: 'mention'; username: string } | { kind: 'link'; url: string };

/**
 * Searches from the clicked element upwards, so a click on bold text inside a link still finds the
 * link. An entity whose username or URL is absent or empty gives undefined, as does one of another
 * type.
 */
export function entityTargetAt(target: EventTarget | null): EntityTarget | undefined {
  // An event target need not be an element, and only elements have closest().
  const entity = target instanceof Element ? target.closest<HTMLElement>('[data-entity-type]') : null;
  const { entityType, entityUsername: username, entityUrl: url } = entity?.dataset ?? {};
  if (entityType === 'mention' && username) return { kind: 'mention', username };
  return entityType === 'link' && url ? { kind: 'link', url } : undefined;
}

/** The data that decides which actions a message offers. */
export interface ActionFacts {
  message: Td.message;
  /** For an album, the message whose picture was clicked. */
  pressed?: Td.message;
  chat: RowChat;
  /**
   * Read only by the defaults for pinning, reporting and deleting; loaded properties make it
   * irrelevant.
   */
  ownStatus?: Td.ChatMemberStatus | null;
  /** What Telegram allows for the message; until this has loaded, each rule uses a default. */
  properties?: Td.messageProperties;
  entityTarget?: EntityTarget;
  isForumAllView?: boolean;
  isBotChat?: boolean;
}

type Rule = (facts: ActionFacts) => boolean;

/**
 * A message that is pending or has failed still carries a sending_state, so the wrapped rule is
 * not even run for it and the action stays off.
 */
const whenSent =
  (rule: Rule): Rule =>
  (facts) =>
    !facts.message.sending_state && rule(facts);
/**
 * The ?? matters: a false from Telegram must stand, and only missing properties may fall back to
 * the chat's protection. With || a refused save would be offered again in an unprotected chat.
 */
const maySave: Rule = ({ properties, chat }) => properties?.can_be_saved ?? !chat.has_protected_content;
const maySaveMedia: Rule = (facts) => isMediaMessage(facts.message) && maySave(facts);
const isEditable: Rule = ({ properties, message, chat }) =>
  properties?.can_be_edited ?? (message.is_outgoing && !isChannelChat(chat));

/**
 * Either right is enough here; planDeletion works out separately whether the deletion is for
 * everybody.
 */
export const mayDelete = (properties: Td.messageProperties) =>
  properties.can_be_deleted_for_all_users || properties.can_be_deleted_only_for_self;

interface ActionRecord {
  label: string | ((message: Td.message) => string);
  when: Rule;
  destructive?: true;
}

/** In menu order. */
const ACTIONS = {
  retry: {
    label: 'Retry',
    // Not wrapped in whenSent, which would switch it off for the very messages that failed to
    // send.
    when: ({ message }) => canRetryFailedSend(message),
  },
  reply: {
    label: 'Reply',
    when: whenSent(
      ({ properties, chat }) =>
        properties?.can_be_replied ??
        (!isChannelChat(chat) && chat.permissions?.can_send_basic_messages !== false),
    ),
  },
  view_in_topic: {
    label: 'View in Topic',
    when: ({ isForumAllView = false, message }) =>
      isForumAllView && messageForumTopicId(message) !== undefined,
  },
  copy_media: {
    label: 'Copy Media',
    // In an album the clicked picture decides, not the message that stands for the album.
    when: (facts) => isPicture(facts.pressed ?? facts.message) && maySave(facts),
  },
  copy_username: { label: 'Copy Username', when: ({ entityTarget }) => entityTarget?.kind === 'mention' },
  copy_link_url: { label: 'Copy Link', when: ({ entityTarget }) => entityTarget?.kind === 'link' },
  copy_text: {
    label: 'Copy Text',
    // A caption does not count: a photo with one offers Copy Media but no Copy Text.
    when: (facts) => !isMediaMessage(facts.message) && hasMessageText(facts.message) && maySave(facts),
  },
  save_as: { label: 'Save As...', when: maySaveMedia },
  copy_link: {
    label: 'Copy Message Link',
    when: whenSent(
      ({ properties, chat }) => properties?.can_get_link ?? chat.type._ === 'chatTypeSupergroup',
    ),
  },
  edit: {
    label: 'Edit',
    when: whenSent(
      (facts) => !facts.isBotChat && facts.message.content._ !== 'messagePoll' && isEditable(facts),
    ),
  },
  pin: {
    label: (message) => (message.is_pinned ? 'Unpin' : 'Pin'),
    when: whenSent(
      ({ properties, message, chat, ownStatus }) =>
        properties?.can_be_pinned ?? canPinMessage(message, chat, ownStatus),
    ),
  },
  stop_poll: {
    label: 'Stop Poll',
    when: whenSent((facts) => {
      // An open poll that the user forwarded is outgoing, so outside a channel isEditable would
      // accept it by default. The check of forward_info keeps Stop Poll off until the properties
      // have loaded; from then on can_be_edited decides.
      const { content, forward_info } = facts.message;
      const isOpenPoll = content._ === 'messagePoll' && content.poll?.is_closed === false;
      return isOpenPoll && isEditable(facts) && (facts.properties !== undefined || !forward_info);
    }),
  },
  forward: {
    label: 'Forward',
    when: whenSent(({ properties, chat }) => properties?.can_be_forwarded ?? !chat.has_protected_content),
  },
  select: { label: 'Select', when: () => true },
  report: {
    label: 'Report',
    destructive: true,
    when: whenSent(
      ({ properties, message, chat, ownStatus, isBotChat }) =>
        !message.is_outgoing &&
        (properties?.can_report_chat ?? canReportMessage(chat, ownStatus, { isBotChat })),
    ),
  },
  delete: {
    label: (message) =>
      message.sending_state?._ === 'messageSendingStatePending' ? 'Cancel Sending' : 'Delete',
    destructive: true,
    // An unsent message can be removed whatever the properties say, and its label tells the two
    // cases apart: Cancel Sending while pending, Delete after a failure.
    when: ({ properties, message, chat, ownStatus }) =>
      Boolean(message.sending_state) ||
      (properties ? mayDelete(properties) : canDeleteMessage(message, chat, ownStatus)),
  },
} satisfies Record<string, ActionRecord>;

/**
 * ACTIONS uses satisfies and not a type annotation so that its keys stay literal here; annotated
 * as a Record, this would be plain string.
 */
export type MessageActionId = keyof typeof ACTIONS;

export interface MessageAction {
  id: MessageActionId;
  label: string;
  enabled: boolean;
  destructive: boolean;
  /** Shown, but no longer possible. */
  disabled?: boolean;
}

/**
 * Returns an entry for each action, also those that do not apply, with enabled set to false;
 * callers have to filter. Object.entries keeps the order in which the keys are written, which is
 * what makes ACTIONS the menu order.
 */
export function messageActionList(facts: ActionFacts): MessageAction[] {
  return Object.entries<ActionRecord>(ACTIONS).map(([id, { label, when, destructive = false }]) => ({
    id: id as MessageActionId,
    label: typeof label === 'string' ? label : label(facts.message),
    enabled: when(facts),
    destructive,
  }));
}
