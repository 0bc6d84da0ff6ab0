import { invokeOrThrow } from './invoke';

/**
 * Converts a time of this computer's clock to Telegram's, both in Unix seconds. The clock may be hours off,
 * and Telegram treats an end time in the past as "never".
 */
export async function toTelegramTime(seconds = Date.now() / 1000): Promise<number> {
  const option = await invokeOrThrow('getOption', { name: 'unix_time' }).catch(() => null);
  if (option?._ !== 'optionValueInteger') return Math.floor(seconds);
  return Math.floor(seconds + Number(option.value) - Date.now() / 1000);
}
