import { invokeOrThrow } from './invoke';

/**
 * Says what a moment of this computer's clock is by Telegram's, both in Unix seconds. The clock may be hours off, and
 * Telegram takes an end that has passed for "never".
 */
export async function toTelegramTime(seconds = Date.now() / 1000): Promise<number> {
  const option = await invokeOrThrow('getOption', { name: 'unix_time' }).catch(() => null);
  if (option?._ !== 'optionValueInteger') return Math.floor(seconds);
  return Math.floor(seconds + Number(option.value) - Date.now() / 1000);
}
