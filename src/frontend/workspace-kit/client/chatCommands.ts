import type { ChatCommand, ChatCommandResult, TelegramId } from '../../../shared/workspace-commands';
import type { GroupChatType } from '../../../shared/workspace-records';
import { logged } from '../../foundation/observability';
import { workspaceClient } from './workspaceClient';

type CommandFields<Kind> = Omit<Extract<ChatCommand, { kind: Kind }>, 'kind' | 'requestId'>;

interface OnboardingRequest {
  organization_id: string;
  chat_ids: readonly TelegramId[];
  /** Default: "external". */
  type?: GroupChatType;
  suppressBulkProgress?: boolean;
}

/** The chat exists in Telegram, but has not been fully added to the workspace. Creating it again goes on with it. */
export class UnfinishedChatError extends Error {
  override readonly name = 'UnfinishedChatError';

  constructor(
    reason: string,
    chatId: number,
    /** It is in the workspace; only its subgroup is missing. */
    readonly isOnboarded: boolean,
  ) {
    super(`${reason} (chat ${chatId} was created)`);
  }
}

function send<Kind extends ChatCommand['kind']>(kind: Kind, fields: CommandFields<Kind>) {
  return window.zulvo.orgs.chatWorkflow({
    requestId: crypto.randomUUID(),
    kind,
    ...fields,
  } as unknown as ChatCommand);
}

/** Runs a chat command of several steps. When a step fails, the earlier steps are not undone. */
export async function runChatCommand<Kind extends ChatCommand['kind']>(
  kind: Kind,
  fields: CommandFields<Kind>,
): Promise<ChatCommandResult> {
  const result = await send(kind, fields);
  if (result.error && result.completed.includes('attach')) {
    throw new Error(`The chats were added, but not the members: ${result.error}`);
  }
  if (result.error) throw new Error(result.error);
  return result;
}

/** Creates a group in Telegram and adds it to the workspace; see `UnfinishedChatError`. */
export async function createWorkspaceChat(fields: CommandFields<'create'>): Promise<{ chatId: number }> {
  const { chatId, completed, error, upgradeFailures } = await send('create', fields);
  if (!chatId) throw new Error(error || 'Chat creation returned no identity');
  const reason = error || upgradeFailures[0]?.error;
  if (!reason) return { chatId };
  const isOnboarded = completed.includes('onboard') && upgradeFailures.length === 0;
  throw new UnfinishedChatError(reason, chatId, isOnboarded);
}

export function onboardOrganizationChats({
  organization_id,
  chat_ids,
  type = 'external',
  ...rest
}: OnboardingRequest) {
  return logged('Error creating chat:', () => {
    const telegramChatIds = [...new Set(chat_ids.map((id) => String(id).trim()).filter(Boolean))];
    if (telegramChatIds.length === 0) throw new Error('chat_ids cannot be empty');
    return workspaceClient.onboardChats({ organizationId: organization_id, telegramChatIds, type, ...rest });
  });
}

export function offboardOrganizationChats(organizationId: string, chatIds: readonly TelegramId[]) {
  return logged('Error offboarding chat:', () => runChatCommand('offboard', { organizationId, chatIds }));
}

export function detachChatFromSubgroup(organizationId: string, subgroupId: string, chatId: TelegramId) {
  return workspaceClient.removeChatFromSubgroup({ organizationId, subgroupId, chatId });
}

export function changeOrgChatType(organizationId: string, chatId: TelegramId, type: GroupChatType) {
  return workspaceClient.updateChatType({ organizationId, chatId, type });
}
