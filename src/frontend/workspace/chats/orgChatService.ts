import type { TdChangeSet } from '../../../shared/events';
import { chatProjectionClient } from '../../foundation/clients';
import { useOrganizationsStore } from '../../foundation/stores';
import { onProjectionChange } from '../../telegram/data';
import { changeOrgChatType } from '../../workspace-kit/client';
import type { ChatClassification } from './orgChatItems';

/** What the chat lists read and command. */
export interface OrgChatService
  extends Pick<
    typeof chatProjectionClient,
    'getOrgChatPage' | 'getOrgChatSubgroupUnreadCounts' | 'getChatSummaries'
  > {
  /** Returns a function that unsubscribes. */
  onProjectionChanged(listener: (change: TdChangeSet) => void): () => void;
}

export const defaultOrgChatService: OrgChatService = {
  ...chatProjectionClient,
  onProjectionChanged: (listener) => onProjectionChange('all', listener),
};

/** Classifies a chat, and shows the result in every list before the main process announces it. */
export async function classifyChat(orgId: string, chatId: string, type: ChatClassification): Promise<void> {
  await changeOrgChatType(orgId, chatId, type);
  const { groupChats, setGroupChats } = useOrganizationsStore.getState();
  setGroupChats(
    groupChats.map((chat) =>
      chat.organizationId === orgId && chat.telegramChatId === chatId ? { ...chat, type } : chat,
    ),
  );
}
