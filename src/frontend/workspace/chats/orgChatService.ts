import type { TdChangeSet } from '../../../shared/events';
import { chatProjectionClient } from '../../foundation/clients';
import { useOrganizationsStore } from '../../foundation/stores';
import { onProjectionChange } from '../../telegram/data';
import { changeOrgChatType } from '../../workspace-kit/client';
import type { ChatClassification } from './orgChatItems';

/** The requests and commands that the chat lists use. */
export interface OrgChatService
  extends Pick<
    typeof chatProjectionClient,
    'getOrgChatPage' | 'getOrgChatSubgroupUnreadCounts' | 'getChatSummaries'
  > {
  /** Returns the unsubscribe function. */
  onProjectionChanged(listener: (change: TdChangeSet) => void): () => void;
}

export const defaultOrgChatService: OrgChatService = {
  ...chatProjectionClient,
  onProjectionChanged: (listener) => onProjectionChange('all', listener),
};

/** Sets a chat's type, and shows it in every list before the main process reports the change. */
export async function classifyChat(orgId: string, chatId: string, type: ChatClassification): Promise<void> {
  await changeOrgChatType(orgId, chatId, type);
  const { groupChats, setGroupChats } = useOrganizationsStore.getState();
  setGroupChats(
    groupChats.map((chat) =>
      chat.organizationId === orgId && chat.telegramChatId === chatId ? { ...chat, type } : chat,
    ),
  );
}
