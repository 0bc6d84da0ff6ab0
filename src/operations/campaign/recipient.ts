import type { Td } from '../../telegram/mirror';
import { sendAttachments, sendContents, type TdInvoke } from './attachments';
import { renderMessageTemplate } from './template';

export interface BulkMessageRecipient {
  id: string;
  displayName: string;
  identifier: string;
  /** "chat" for a recipient that is a chat. */
  kind?: string;
  chatId?: string | number;
  userId?: string | number;
  phoneNumber?: string;
  /** What stands in for the template's placeholders. */
  variables?: Record<string, string>;
  matchCandidates?: Array<{ label: string; value: string }>;
}

export interface BulkMessageRequest {
  /** In the order of sending. */
  recipients: BulkMessageRecipient[];
  templateBody: string;
  templateEntities?: Td.textEntity[];
  attachedFilePaths?: string[];
  /** Read only without `attachedFilePaths`. */
  attachedFilePath?: string;
  /** Whom a preview is written for; default: the first recipient. */
  sampleRecipientId?: string;
  launchContext?: { organizationId?: string };
}

/** The id of the user or chat that a request answers. */
export async function askForId(
  tdInvoke: TdInvoke,
  method: string,
  params?: Record<string, unknown>,
): Promise<number | undefined> {
  return ((await tdInvoke(method, params)) as { id?: number } | null)?.id;
}

export const openPrivateChat = (tdInvoke: TdInvoke, userId: string | number) =>
  askForId(tdInvoke, 'createPrivateChat', { user_id: Number(userId), force: false });

/** The chat in which the recipient is written to, by the surest thing that is known of them. */
export async function resolveRecipientChat(
  tdInvoke: TdInvoke,
  recipient: BulkMessageRecipient,
): Promise<number> {
  const { kind, chatId, userId, phoneNumber, variables, matchCandidates } = recipient;
  if (kind === 'chat' && chatId) return Number(chatId);
  let found = userId ? await openPrivateChat(tdInvoke, userId) : undefined;
  if (!found && phoneNumber) {
    const ownerId = await askForId(tdInvoke, 'searchUserByPhoneNumber', { phone_number: phoneNumber });
    if (!ownerId) throw new Error('No Telegram user found for that identifier.');
    found = await openPrivateChat(tdInvoke, ownerId);
  }
  const username =
    variables?.username?.trim() || matchCandidates?.find(({ label }) => label === 'username')?.value.trim();
  if (!found && username) {
    found = await askForId(tdInvoke, 'searchPublicChat', { username: username.replace(/^@+/, '') });
  }
  if (!found) throw new Error('Unable to resolve a chat for this recipient.');
  return found;
}

/** Sends the message, as it reads for the recipient, to the chat. */
export async function sendCampaignContent(
  tdInvoke: TdInvoke,
  chatId: number,
  { templateBody, templateEntities, attachedFilePaths, attachedFilePath }: BulkMessageRequest,
  recipient: BulkMessageRecipient,
): Promise<void> {
  const text = renderMessageTemplate(templateBody, templateEntities ?? [], recipient.variables ?? {});
  const paths = attachedFilePaths?.length ? attachedFilePaths : attachedFilePath && [attachedFilePath];
  if (paths) return sendAttachments(tdInvoke, chatId, paths, text);
  await sendContents(tdInvoke, chatId, [
    { _: 'inputMessageText', text, link_preview_options: null, clear_draft: false },
  ]);
}
