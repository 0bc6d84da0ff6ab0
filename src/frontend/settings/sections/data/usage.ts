/*
 * Adds up the sizes that Telegram reports into single totals in bytes.
 */
import { invokeOrThrow } from '../../../telegram/data';

export async function readStorageBytes(): Promise<number> {
  const used = await invokeOrThrow('getStorageStatisticsFast');
  return used.files_size + used.database_size + used.language_pack_database_size + used.log_size;
}

export async function readTrafficBytes(): Promise<number> {
  // With false, TDLib also counts earlier launches.
  const { entries } = await invokeOrThrow('getNetworkStatistics', { only_current: false });
  // No entries give 0.
  return entries.reduce((sum, entry) => sum + entry.sent_bytes + entry.received_bytes, 0);
}
