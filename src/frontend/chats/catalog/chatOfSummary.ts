import type * as Td from 'tdlib-types';
import type { ChatSummary } from '../../../shared/telegram-records';
import { chatFromSummary } from '../../telegram/content';

const chatsBySummary = new WeakMap<ChatSummary, Td.chat>();

/** Returns the same chat object for the same summary, so that an unchanged row does not re-render. */
export function chatOfSummary(summary: ChatSummary): Td.chat {
  let chat = chatsBySummary.get(summary);
  if (!chat) {
    chat = chatFromSummary(summary);
    chatsBySummary.set(summary, chat);
  }
  return chat;
}
