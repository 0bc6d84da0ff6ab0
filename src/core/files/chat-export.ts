/// <reference types="@prebuilt-tdlib/types" />

import type * as Td from 'tdlib-types';
import { escapeHtml } from '../../shared/escape-html';
import type { ChatExportRequest } from '../bridge/contract/system';
import { followTimeZone } from '../process';
import { describeMessageForExport } from './message-text';

const PAGE_SIZE = 100; // messages; Telegram returns no more at once

/** Asks Telegram for a page of a chat's messages. */
export type TelegramInvoke = (request: Td.getChatHistory) => Promise<unknown>;

/** What the export reads of a TDLib message; the JSON form keeps all of it. */
export interface ExportedMessage {
  id: number;
  /** Unix seconds. */
  date?: number;
  sender_id?: { user_id?: number; chat_id?: number };
  content?: object;
}

/** The chat's messages in the wanted time, from the newest to the oldest. */
export async function collectMessages(
  invoke: TelegramInvoke,
  { chat_id, from_date, to_date }: ChatExportRequest,
): Promise<ExportedMessage[]> {
  const earliest = from_date ?? Number.NEGATIVE_INFINITY;
  const latest = to_date ?? Number.POSITIVE_INFINITY;
  const collected: ExportedMessage[] = [];
  let oldestId = 0;
  for (;;) {
    const page = (await invoke({
      _: 'getChatHistory',
      chat_id: Number(chat_id),
      from_message_id: oldestId,
      offset: 0,
      limit: PAGE_SIZE,
      only_local: false,
    })) as { messages?: Array<ExportedMessage | null> };
    // A short page does not mean the end: Telegram returns what it has at hand. Only a page without older
    // messages does.
    const older = (page.messages ?? []).filter(
      (message) => message !== null && (oldestId === 0 || message.id < oldestId),
    ) as ExportedMessage[];
    const last = older.at(-1);
    if (!last) return collected;
    for (const message of older) {
      const date = message.date ?? 0;
      if (date >= earliest && date <= latest) collected.push(message);
    }
    if ((last.date ?? 0) < earliest) return collected;
    oldestId = last.id;
  }
}

export function formatAsJson(messages: ExportedMessage[]): string {
  return JSON.stringify(messages, null, 2);
}

export function formatAsHtml(messages: ExportedMessage[]): string {
  followTimeZone();
  return `<!DOCTYPE html>
<html>
<head>
<meta charset="UTF-8">
<title>Chat Export</title>
<style>
body { font-family: -apple-system, BlinkMacSystemFont, "Helvetica Neue", sans-serif; max-width: 800px; margin: 0 auto; padding: 20px; }
.message { padding: 8px 0; border-bottom: 1px solid #eee; }
</style>
</head>
<body>
<h1>Chat Export (${messages.length} messages)</h1>
${messages.map(formatMessage).join('\n')}
</body>
</html>
`;
}

function formatMessage({ date = 0, sender_id, content }: ExportedMessage): string {
  const time = new Date(date * 1000).toLocaleString();
  const sender = sender_id?.user_id ?? sender_id?.chat_id ?? 'Unknown';
  const text = describeMessageForExport(content);
  return `<div class="message"><strong>[${escapeHtml(time)}] ${escapeHtml(String(sender))}:</strong> ${escapeHtml(text)}</div>`;
}
