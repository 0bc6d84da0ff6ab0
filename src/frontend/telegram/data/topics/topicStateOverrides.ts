// Changes of topics that Telegram has not confirmed yet. Rows show them at once.
import type * as Td from 'tdlib-types';
import type { ForumTopicRow } from '../../../../shared/telegram-records';
import { createStore } from '../../../foundation/stores';
import { MUTE_FOREVER_SECONDS } from '../calls/notificationSettings';
import { parseRawJson } from '../calls/parseRawJson';

/**
 * An absent field means no pending change, while false is a pending change of its own, for example
 * to reopen a closed topic.
 */
export interface TopicStateOverride {
  isClosed?: boolean;
  isPinned?: boolean;
  isMuted?: boolean;
}

type Id = string | number;
type Overrides = ReadonlyMap<string, TopicStateOverride>;

export const useTopicStateOverrides = createStore<{ overrides: Overrides }>('cache', () => ({
  overrides: new Map(),
}));

const topicKey = (chatId: Id, threadId: Id) => `${chatId}:${threadId}`;
const heldOverrides = () => useTopicStateOverrides.getState().overrides;

/**
 * Copies the map instead of changing it, so that the store's readers see a new identity. An
 * override without fields is removed, which lets the map become empty again and
 * `applyTopicStateOverrides` return its input.
 */
function replaceOverride(key: string, override: TopicStateOverride): void {
  const overrides = new Map(heldOverrides()).set(key, override);
  if (Object.keys(override).length === 0) overrides.delete(key);
  useTopicStateOverrides.setState({ overrides });
}

/**
 * Merges into what is already pending: `isClosed: true` followed by `isMuted: true` holds both,
 * and a repeated field takes the later value.
 */
export function setTopicStateOverride(chatId: Id, threadId: Id, fields: TopicStateOverride): void {
  const key = topicKey(chatId, threadId);
  replaceOverride(key, { ...heldOverrides().get(key), ...fields });
}

export function clearTopicStateOverrideField(
  chatId: Id,
  threadId: Id,
  field: keyof TopicStateOverride,
): void {
  const key = topicKey(chatId, threadId);
  // If the field is not pending, the store is left alone and its subscribers are not called.
  const { [field]: cleared, ...rest } = heldOverrides().get(key) ?? {};
  if (cleared !== undefined) replaceOverride(key, rest);
}

/** Returns a function that unsubscribes. */
export const subscribeTopicStateOverrides = (listener: () => void) =>
  useTopicStateOverrides.subscribe(listener);

/** Applies the unconfirmed changes; returns the same list if no row is affected. */
export function applyTopicStateOverrides(
  rows: ForumTopicRow[],
  overrides = heldOverrides(),
): ForumTopicRow[] {
  if (overrides.size === 0) return rows;
  const applied = rows.map((row) => {
    const override = overrides.get(topicKey(row.chatId, row.messageThreadId));
    return override ? applyOverride(row, override) : row;
  });
  // Untouched rows keep their objects, so comparing identities is enough to tell whether an
  // override matched a row.
  return applied.every((row, index) => row === rows[index]) ? rows : applied;
}

/**
 * Rows store flags as 1 and 0. Spreading false adds nothing, so a field that is not pending keeps
 * the row's own value.
 */
function applyOverride(
  row: ForumTopicRow,
  { isClosed, isPinned, isMuted }: TopicStateOverride,
): ForumTopicRow {
  return {
    ...row,
    ...(isClosed !== undefined && { isClosed: isClosed ? 1 : 0 }),
    ...(isPinned !== undefined && { isPinned: isPinned ? 1 : 0 }),
    ...(isMuted !== undefined && { rawJson: withMute(row.rawJson, isMuted) }),
  };
}

/**
 * The mute state lives inside the raw JSON, so the topic is parsed, changed and written back. Its
 * other settings survive; if the JSON cannot be parsed, the result holds only the two mute fields.
 */
function withMute(rawJson: string | null, isMuted: boolean): string {
  const topic = parseRawJson<Td.forumTopic>(rawJson);
  const mute = { use_default_mute_for: false, mute_for: isMuted ? MUTE_FOREVER_SECONDS : 0 };
  return JSON.stringify({ ...topic, notification_settings: { ...topic?.notification_settings, ...mute } });
}
