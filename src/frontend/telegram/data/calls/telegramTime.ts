import { invokeOrThrow } from './invoke';

let knownAhead = 0;

/** How many seconds Telegram's clock was ahead when it was last asked; 0 if it never answered. */
export const knownClockAhead = () => knownAhead;

/** How many seconds Telegram's clock is ahead of this computer's, which may be hours off. */
export async function telegramClockAhead(): Promise<number> {
  const askedAt = Date.now() / 1000;
  const option = await invokeOrThrow('getOption', { name: 'unix_time' }).catch(() => null);
  if (option?._ === 'optionValueInteger') knownAhead = Number(option.value) - askedAt;
  return knownAhead;
}

/**
 * Converts a time of this computer's clock to Telegram's, both in Unix seconds. Telegram treats an end time in
 * the past as "never".
 */
export async function toTelegramTime(seconds = Date.now() / 1000): Promise<number> {
  return Math.floor(seconds + (await telegramClockAhead()));
}
