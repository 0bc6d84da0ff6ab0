// A world and a page that sends requests, to test workspace operations in the test's own process.

import type {
  AnswerOf,
  EventChannel,
  EventContract,
  InvokeChannel,
  PayloadOf,
} from '../src/core/bridge/contract';
import type { Stage, StagedProgram } from './in-process';
import type { TelegramGroup, World } from './world/types';

/** The workspace that the user owns in every generated world. */
export const organizationId = 'workspace-1';

/** The initial members of the added groups: the user, and somebody from outside their workspace. */
function founders(world: World): string[] {
  const inside = new Set(world.workspaces[0]!.members.map(({ telegramUserId }) => telegramUserId));
  return [world.userId, world.people.find(({ id }) => !inside.has(id))!.id];
}

/** Gives the user more groups of their own, which are in no workspace. Returns their chat ids. */
export function addOwnGroups(world: World, kind: TelegramGroup['kind'], count: number): string[] {
  return Array.from({ length: count }, () => {
    const groupId = String(1_800_000_000 + world.chats.length);
    const id = kind === 'basicGroup' ? `-${groupId}` : `-100${groupId}`;
    world.chats.push({
      id,
      kind,
      groupId,
      title: `Own group ${world.chats.length}`,
      description: '',
      createdAtMs: world.nowMs - 86_400_000,
      creatorId: world.userId,
      adminIds: [],
      memberIds: founders(world),
    });
    return id;
  });
}

/** The plain members of the user's own workspace who have accepted their invitation. */
export function plainMembers(world: World): string[] {
  return world.workspaces[0]!.members.filter(
    (it) => it.role === 'member' && it.invitation === 'accepted',
  ).map(({ telegramUserId }) => telegramUserId);
}

/** The signed-in program, used through the page's channels. */
export interface Session {
  program: StagedProgram;
  ask<C extends InvokeChannel>(channel: C, ...payload: [PayloadOf<C>] | []): Promise<AnswerOf<C>>;
  /** The payloads that the page has received on the channel so far. */
  heard<E extends EventChannel>(channel: E): EventContract[E][];
  /** Resolves when the workspace is open and loaded. */
  open(organizationId: string): Promise<void>;
  /**
   * Creates a subgroup with these chats in the user's own workspace, without upgrading them. Returns its id.
   */
  createSubgroup(chatIds?: string[]): Promise<string>;
  /** The people who were added to one of the added groups on Telegram. */
  newcomersOf(chatId: string): Promise<string[]>;
  quit(): Promise<void>;
}

export async function startSession(stage: Stage, profile = stage.newProfile()): Promise<Session> {
  const program = await stage.start(profile);
  const { page, shell } = program;
  await program.establish();
  stage.telegram.acquaintDevices(); // there is no page whose lists would load the members
  const ask: Session['ask'] = (channel, ...payload) => page.invoke(channel, ...payload) as never;
  const open = async (orgId: string) => void (await ask('sync:setActiveOrg', { orgId }));
  return {
    program,
    ask,
    open,
    heard: (channel) => page.received(channel) as never,
    async createSubgroup(chatIds = []) {
      const name = `Subgroup ${stage.backend.requests('CreateSubgroup').length}`;
      const { events } = await ask('org:createSubgroup', { organizationId, name });
      const subgroupId = events.find(({ entityType }) => entityType === 'subgroup')!.entityId;
      if (chatIds.length === 0) return subgroupId;
      const input = { organizationId, telegramChatIds: chatIds, type: 'internal' };
      await stage.backend.act(stage.world.userId, 'onboardChats', { input });
      await open(organizationId);
      await ask('org:addChatsToSubgroup', { organizationId, subgroupId, chatIds });
      return subgroupId;
    },
    async newcomersOf(chatId) {
      const params = { chat_id: Number(chatId), query: '', limit: 200 };
      const answer = await page.invoke('tdlib-invoke', { method: 'searchChatMembers', params });
      const { members } = answer as { members: Array<{ member_id: { user_id: number } }> };
      const userIds = members.map(({ member_id }) => String(member_id.user_id));
      return userIds.filter((id) => !founders(stage.world).includes(id)).sort();
    },
    async quit() {
      shell.app.quit();
      await program.ended;
    },
  };
}
