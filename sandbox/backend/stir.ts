import type { Random } from '../world';
import { isRefusal } from './errors';
import type { Backend } from './index';
import type { Workspace } from './workspace';

/** The input of an action: the workspace and the person who acts in it. */
interface Scene {
  workspace: Workspace;
  random: Random;
  organizationId: string;
  /** Some member, whatever their invitation. */
  somebody(): string;
  subgroupId(): string;
  chatId(): string;
}

/** Inputs for the ordinary mutations, drawn from what the workspace holds. */
const actions: Record<string, (scene: Scene) => Record<string, unknown>> = {
  updateOrganization: ({ random }) => ({
    name: `Renamed ${random.between(1, 999)}`,
    ...(random.chance(0.3)
      ? {
          quickLinks: random.chance(0.5)
            ? []
            : [{ id: 'l', displayText: 'Ünïcode 🙂', url: 'https://a.invalid' }],
        }
      : {}),
  }),
  createSubgroup: ({ random }) => ({ name: `Subgroup ${random.between(1, 999)}` }),
  updateSubgroup: ({ random, subgroupId }) => ({
    subgroupId: subgroupId(),
    name: `Team ${random.between(1, 999)}`,
  }),
  onboardChats: ({ random }) => ({
    telegramChatIds: Array.from({ length: random.between(1, 5) }, () => `-100${random.between(1, 5000)}`),
  }),
  offboardChat: ({ chatId }) => ({ chatId: chatId() }),
  updateChatType: ({ random, chatId }) => ({
    chatId: chatId(),
    type: random.pick(['external', 'internal', 'shared']),
  }),
  addChatToSubgroup: ({ chatId, subgroupId }) => ({ chatId: chatId(), subgroupId: subgroupId() }),
  removeChatFromSubgroup({ workspace, chatId }) {
    const id = chatId();
    return { chatId: id, subgroupId: workspace.find('group_chat', id)?.subgroupId ?? '' };
  },
  addUsersToOrg: ({ random }) => ({
    targetUserTelegramIds: Array.from({ length: random.between(1, 8) }, () =>
      String(random.between(1, 9999)),
    ),
    invitationNote: random.chance(0.5) ? 'Hello' : null,
  }),
  acceptWorkspaceInvitation: () => ({}),
  ignoreWorkspaceInvitation: () => ({}),
  updateOrgMemberRole: ({ random, somebody }) => ({
    targetUserTelegramId: somebody(),
    newRole: random.pick(['admin', 'member']),
  }),
  removeUserFromOrg: ({ somebody }) => ({ targetUserTelegramId: somebody() }),
  addUsersToSubgroup: ({ subgroupId, somebody }) => ({
    subgroupId: subgroupId(),
    targetUserTelegramIds: [somebody(), somebody()],
  }),
  updateSubgroupMemberRole: ({ random, subgroupId, somebody }) => ({
    subgroupId: subgroupId(),
    targetUserTelegramId: somebody(),
    newRole: random.pick(['team_lead', 'member']),
  }),
  removeUserFromSubgroup: ({ subgroupId, somebody }) => ({
    subgroupId: subgroupId(),
    targetUserTelegramId: somebody(),
  }),
};

/**
 * Makes members of a workspace perform random actions until `count` of them have succeeded. The given people
 * never leave and keep their roles, so that a program that runs as one of them stays in the workspace.
 */
export async function stirWorkspace(
  backend: Backend,
  organizationId: string,
  options: { random: Random; count: number; spare?: string[] },
): Promise<void> {
  const { random, spare = [] } = options;
  const workspace = backend.world.workspace(organizationId)!;
  const oneOf = <T>(records: T[]) => (records.length > 0 ? random.pick(records) : undefined);
  const members = () => workspace.active('membership').filter((member) => member.entityId === organizationId);
  const scene: Scene = {
    workspace,
    random,
    organizationId,
    somebody: () =>
      oneOf(members().filter((member) => !spare.includes(member.telegramUserId)))?.telegramUserId ?? '',
    subgroupId: () => oneOf(workspace.active('subgroup'))?.id ?? '',
    chatId: () => oneOf(workspace.active('group_chat'))?.id ?? '',
  };
  for (let done = 0; done < options.count; ) {
    const name = random.pick(Object.keys(actions));
    const managers = members().filter((member) => member.role !== 'member');
    const actor = random.pick(random.chance(0.8) ? managers : members()).telegramUserId;
    const input = { organizationId, ...actions[name]!(scene) };
    const tipCursor = workspace.tipCursor;
    try {
      await backend.act(actor, name, { input });
    } catch (error) {
      // The person may lack the right: the next round picks another one.
      if (!isRefusal(error)) throw error;
    }
    if (workspace.tipCursor !== tipCursor) done += 1;
  }
}
