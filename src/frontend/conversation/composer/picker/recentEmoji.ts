import type * as Td from 'tdlib-types';
import { isRecord } from '../../../../shared/records';
import { deviceStorageKeys } from '../../../../shared/web-storage';

export interface RecentEmoji {
  emoji: string;
  customEmojiId?: string;
}

const MAX_RECENT_EMOJI = 32;

export function isSameEmoji(a: RecentEmoji, b: RecentEmoji): boolean {
  return a.emoji === b.emoji && (a.customEmojiId ?? null) === (b.customEmojiId ?? null);
}

/** Newest first. */
export function readRecentEmoji(): RecentEmoji[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(deviceStorageKeys.recentEmoji) ?? '[]');
    return Array.isArray(stored)
      ? stored.filter((entry) => isRecord(entry) && typeof entry.emoji === 'string')
      : [];
  } catch {
    return []; // without readable storage, the history is empty
  }
}

function pushRecentEmoji(entry: RecentEmoji): RecentEmoji[] {
  const others = readRecentEmoji().filter((other) => !isSameEmoji(other, entry));
  const recent = [entry, ...others].slice(0, MAX_RECENT_EMOJI);
  try {
    localStorage.setItem(deviceStorageKeys.recentEmoji, JSON.stringify(recent));
  } catch {
    // a full storage costs only this convenience
  }
  return recent;
}

/** The last entry becomes the most recent. */
export function pushRecentEmojis(entries: readonly RecentEmoji[]): void {
  for (const entry of entries) pushRecentEmoji(entry);
}

/** Separates the picked emoji contained in a sent text from those that were deleted or are not sent yet. */
export function splitSentRecentEmoji(
  picked: readonly RecentEmoji[],
  text: Td.formattedText | null | undefined,
) {
  const wasSent = ({ emoji, customEmojiId }: RecentEmoji) =>
    customEmojiId
      ? text?.entities.some(
          ({ type }) => type._ === 'textEntityTypeCustomEmoji' && type.custom_emoji_id === customEmojiId,
        )
      : text?.text.includes(emoji);
  return { sent: picked.filter(wasSent), pending: picked.filter((entry) => !wasSent(entry)) };
}
