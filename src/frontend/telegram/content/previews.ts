/*
 * Chooses the line of text shown for a chat in a list. A live chat yields its draft if there is
 * one and otherwise its last message; a stored summary is first turned back into content and
 * worded the same way.
 */
import type * as Td from 'tdlib-types';
import { attachmentsLabel } from './attachments';
import { chatTypeFromSummary, contentFromStoredText, type SummaryType } from './chatFromSummary';
import { contentWording } from './contentWordings';
import type { MessageWithContent } from './messageText';

interface ChatRowPreview {
  isDraft: boolean;
  text: string;
}

interface PreviewedChat {
  type?: Td.ChatType;
  last_message?: MessageWithContent;
  draft_message?: Td.draftMessage | null;
}

export function lastMessagePreview({ type, last_message }: PreviewedChat): string {
  return last_message?.content ? contentWording(last_message.content, 'list', type) : '(No Last Message)';
}

/** The text of a draft; empty for drafts without text. */
export function draftText(draft: Td.draftMessage | null | undefined): string {
  const content = draft?.input_message_text;
  return content?._ === 'inputMessageText' ? (content.text?.text ?? '') : '';
}

export function draftOrLastMessagePreview(
  chat: PreviewedChat,
  attachments: Parameters<typeof attachmentsLabel>[0] = [],
): ChatRowPreview {
  // Attachments waiting to be sent make the row a draft even without a saved draft message.
  if (!chat.draft_message && attachments.length === 0)
    return { isDraft: false, text: lastMessagePreview(chat) };
  return {
    isDraft: true,
    text: draftText(chat.draft_message) || attachmentsLabel(attachments) || '(Draft Message)',
  };
}

/**
 * Gives null when no text is stored, whereas a live chat without a last message gets a
 * placeholder.
 */
export function summaryLastMessagePreview(
  summary: (SummaryType & { lastMessageText?: string | null }) | null | undefined,
): string | null {
  if (!summary?.lastMessageText) return null;
  return contentWording(contentFromStoredText(summary.lastMessageText), 'list', chatTypeFromSummary(summary));
}
