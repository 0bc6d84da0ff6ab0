/*
 * Gathers what the chat selection offers, from two sources. Without a subgroup, the candidates
 * come from the viewer's Telegram chats minus those already in the workspace; with one, they are
 * the workspace's own chats outside that subgroup. The store's chat records tell which chat
 * belongs where, and both sources are converted to the same chat form. A workspace whose chats are
 * not yet known offers nothing and counts as loading.
 */
import { useMemo } from 'react';
import type { ChatSummary } from '../../../shared/telegram-records';
import { useFollow } from '../../foundation/kit';
import { activeGroupChatsOf, useOrganizationsStore, useWorkspaceSnapshot } from '../../foundation/stores';
import { chatFromSummary } from '../../telegram/content';
import { useAllProjectionChats } from '../../telegram/data';
import type { TelegramRole } from '../../telegram/pickers';
import { telegramStatusToRole } from '../permissions';
import { isGone, readChats } from '../picking';
import { isOtherKnownSubgroup, subgroupLabel, subgroupNamesOf } from './onboardingTexts';

const WORKSPACE_UNKNOWN_TEXT = 'Could not load this workspace. Trying again automatically…';

/**
 * One shared array, so that the empty list keeps its identity from render to render.
 */
const NO_CHATS: ReturnType<typeof toChats> = [];

const toChats = (summaries: readonly ChatSummary[]) => summaries.map((chat) => chatFromSummary(chat));

/**
 * Channels also have the supergroup type, so the flag in the metadata has to tell them apart;
 * without metadata, a supergroup counts as a group.
 */
function isJoinedGroup(chat: ChatSummary): boolean {
  const { chatType, chatTypeMeta } = chat;
  if (isGone(chat)) return false;
  return chatType === 'chatTypeBasicGroup' || (chatType === 'chatTypeSupergroup' && !chatTypeMeta?.isChannel);
}

function rolesOf(summaries: readonly ChatSummary[]): Map<number, TelegramRole> {
  const roles = new Map<number, TelegramRole>();
  for (const { chatId, membershipStatus } of summaries) {
    // A status without a matching role, such as that of somebody who has left, adds no entry.
    const role = telegramStatusToRole(membershipStatus);
    if (role) roles.set(Number(chatId), role);
  }
  return roles;
}

/** The viewer's groups that are not yet in the workspace, and the viewer's role in every chat. */
function useImportableChats(workspaceChatIds: ReadonlySet<string>, enabled = true) {
  const { summaries, isLoading, error } = useAllProjectionChats('main', { enabled });
  const lists = useMemo(
    () => ({
      chats: toChats(summaries.filter((chat) => !workspaceChatIds.has(chat.chatId) && isJoinedGroup(chat))),
      telegramRoleByChatId: rolesOf(summaries),
    }),
    [summaries, workspaceChatIds],
  );
  return { ...lists, isLoading, error };
}

/** The chats listed in the wizard's first step: for the workspace or, if its id is given, for a subgroup. */
export function useWizardChats(orgId: string, subgroupId: string | undefined) {
  const groupChats = useOrganizationsStore((state) => state.groupChats);
  const subgroups = useOrganizationsStore((state) => state.subgroups);
  // Keyed by the Telegram chat id as a string. The key set serves as the list of chats to exclude
  // from an import, whichever subgroup they are in.
  const { subgroupOf, workspaceChatIds } = useMemo(() => {
    const records = activeGroupChatsOf({ groupChats }, orgId);
    const byChat = new Map(records.map((record) => [record.telegramChatId, record.subgroupId]));
    return { subgroupOf: byChat, workspaceChatIds: new Set(byChat.keys()) };
  }, [groupChats, orgId]);

  // Choosing chats for a subgroup needs only the workspace's own chats, so the viewer's full list
  // is then not enabled.
  const importable = useImportableChats(workspaceChatIds, !subgroupId);
  // Reads the summaries of the workspace's chats, and again whenever the store replaces its chat
  // records. The read takes the records from the store at that moment, not from this render.
  const own = useFollow(orgId, {
    subscribe: ({ refresh }) =>
      useOrganizationsStore.subscribe((state, previous) => {
        if (state.groupChats !== previous.groupChats) refresh();
      }),
    read: () => readChats(activeGroupChatsOf(useOrganizationsStore.getState(), orgId)),
  });

  const lists = useMemo(() => {
    const summaries = own.value ?? [];
    const names = subgroupNamesOf(subgroups, orgId);
    // Without a subgroup the target is the whole workspace, so every chat passes and all of them
    // are listed as existing.
    const isInTarget = ({ chatId }: ChatSummary) => !subgroupId || subgroupOf.get(chatId) === subgroupId;
    // Where both sources know a chat's role, the one from the workspace's summaries wins, because
    // it is spread last.
    return {
      availableChats: subgroupId ? toChats(summaries.filter((chat) => !isInTarget(chat))) : importable.chats,
      existingChats: toChats(summaries.filter(isInTarget)),
      telegramRoles: new Map([...importable.telegramRoleByChatId, ...rolesOf(summaries)]),
      subgroupLabels: new Map(
        [...subgroupOf].map(([chatId, id]) => [Number(chatId), subgroupLabel(id, names)]),
      ),
      // Chats on screen have numeric ids, while the records are keyed by strings. A chat without a
      // subgroup, or in one that is not active, gives false.
      isInOtherSubgroup: (chatId: number) =>
        isOtherKnownSubgroup(subgroupOf.get(String(chatId)), subgroupId, names),
    };
  }, [
    own.value,
    subgroups,
    orgId,
    subgroupId,
    subgroupOf,
    importable.chats,
    importable.telegramRoleByChatId,
  ]);

  // Until the workspace's chats are known, some of them would be offered as new.
  const workspace = useWorkspaceSnapshot(orgId);
  // Only an explicit false counts: a workspace without a snapshot is not held back here.
  const isUnknown = workspace?.membershipProjectionReady === false;
  // The override must follow the spread of `lists` to replace its chats. While it applies, loading
  // stays true even if the source in use has finished.
  return {
    ...lists,
    ...(isUnknown && { availableChats: NO_CHATS }),
    workspaceChatIds,
    isLoading: isUnknown || (subgroupId ? own.loading : importable.isLoading),
    loadError: workspace?.membershipProjectionFailed ? WORKSPACE_UNKNOWN_TEXT : importable.error,
  };
}
