import type { Td } from '../../telegram/mirror';
import type { SendRequest } from '../../telegram/requests';
import { sendAttachments, sendContents } from './attachments';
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
  /** The values of the template's placeholders. */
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
  /** The recipient whose message a preview shows; default: the first. */
  sampleRecipientId?: string;
  launchContext?: { organizationId?: string };
}

export const openPrivateChat = async (tdInvoke: SendRequest, userId: string | number) =>
  (await tdInvoke('createPrivateChat', { user_id: Number(userId), force: false })).id;

/** Finds the recipient's chat by the most reliable id that is known. */
export async function resolveRecipientChat(
  tdInvoke: SendRequest,
  recipient: BulkMessageRecipient,
): Promise<number> {
  const { kind, chatId, userId, phoneNumber, variables, matchCandidates } = recipient;
  if (kind === 'chat' && chatId) return Number(chatId);
  let found = userId ? await openPrivateChat(tdInvoke, userId) : undefined;
  if (!found && phoneNumber) {
    const { id } = await tdInvoke('searchUserByPhoneNumber', { phone_number: phoneNumber });
    if (!id) throw new Error('No Telegram user found for that identifier.');
    found = await openPrivateChat(tdInvoke, id);
  }
  const username =
    variables?.username?.trim() || matchCandidates?.find(({ label }) => label === 'username')?.value.trim();
  if (!found && username) {
    found = (await tdInvoke('searchPublicChat', { username: username.replace(/^@+/, '') })).id;
  }
  if (!found) throw new Error('Unable to resolve a chat for this recipient.');
  return found;
}

/** Sends the message to the chat, with the recipient's values filled in. */
export async function sendCampaignContent(
  tdInvoke: SendRequest,
  chatId: number,
  { templateBody, templateEntities, attachedFilePaths, attachedFilePath }: BulkMessageRequest,
  recipient: BulkMessageRecipient,
): Promise<void> {
  const text = renderMessageTemplate(templateBody, templateEntities ?? [], recipient.variables ?? {});
  const paths = attachedFilePaths?.length ? attachedFilePaths : attachedFilePath && [attachedFilePath];
  if (paths) return sendAttachments(tdInvoke, chatId, paths, text);
  await sendContents(tdInvoke, chatId, [{ _: 'inputMessageText', text }]);
}
