import { invokeOrThrow } from './invoke';

/** How many seconds Telegram's clock is ahead of this computer's, which may be hours off; 0 when unknown. */
export async function telegramClockAhead(): Promise<number> {
  const option = await invokeOrThrow('getOption', { name: 'unix_time' }).catch(() => null);
  return option?._ === 'optionValueInteger' ? Number(option.value) - Date.now() / 1000 : 0;
}

/**
 * Converts a time of this computer's clock to Telegram's, both in Unix seconds. Telegram treats an end time in
 * the past as "never".
 */
export async function toTelegramTime(seconds = Date.now() / 1000): Promise<number> {
  return Math.floor(seconds + (await telegramClockAhead()));
}
