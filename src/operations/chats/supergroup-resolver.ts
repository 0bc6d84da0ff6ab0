import type { TaskDrainController } from '../../core/account';
import { type Clock, SingleFlight } from '../../shared/concurrency';
import type { TelegramId } from '../../shared/workspace-commands';
import type { Td } from '../../telegram/mirror';
import type { TelegramRuntime } from '../../telegram/runtime';
import {
  basicResolution,
  ManagedSupergroupResolutionError,
  type SupergroupResolution,
  supergroupResolution,
  tdlibErrorText,
} from './resolution';
import { createReverseResolver, type ReverseResolve } from './reverse-resolver';

/**
 * Finds the chat that represents a Telegram group in a workspace. Only `resolve` ever upgrades a basic group.
 */
export interface SupergroupResolver {
  /** Upgrades a basic group that the user created; fails for a chat that is not a group. */
  resolve(chatId: TelegramId): Promise<SupergroupResolution>;
  /** Null for a chat that is neither a supergroup nor a basic group. */
  resolveExistingUpgrade(chatId: string): Promise<SupergroupResolution | null>;
  /** Asks Telegram again whether the basic group has been upgraded. */
  resolveKnownBasicGroup(chatId: string, basicGroupId: string): Promise<SupergroupResolution>;
  /** Opens the supergroup to which the basic group is known to have been upgraded. */
  resolveKnownUpgradeAlias(
    chatId: string,
    basicGroupId: string,
    supergroupId: string,
  ): Promise<SupergroupResolution>;
  reverseResolve: ReverseResolve;
}

export interface SupergroupResolverOptions {
  clock: Clock;
  taskDrain: Pick<TaskDrainController, 'getSignal'>;
  /** The chat of the supergroup that, according to the mirror, this basic group was upgraded to. */
  findCanonicalSupergroupChatIdForBasicGroup?(basicGroupId: string): string | null;
}

const isReplaced = (group: Td.basicGroup) => !group.is_active || Boolean(group.upgraded_to_supergroup_id);

const basicGroupIdOf = ({ type }: Td.chat) =>
  type._ === 'chatTypeBasicGroup' && type.basic_group_id ? String(type.basic_group_id) : null;

const inaccessible = (sentence: string) => (error: unknown) => {
  throw new ManagedSupergroupResolutionError(
    'chat_inaccessible',
    `${sentence}: ${tdlibErrorText(error)}`,
    error,
  );
};

export function createSupergroupResolver(
  runtime: Pick<TelegramRuntime, 'invokeWithRecovery'> & {
    entities: Pick<TelegramRuntime['entities'], 'primeChat' | 'primeBasicGroup'>;
  },
  options: SupergroupResolverOptions,
): SupergroupResolver {
  const { entities, invokeWithRecovery: send } = runtime;
  /** By basic group, so that none is upgraded twice. */
  const resolutions = new SingleFlight<string, SupergroupResolution>();

  const readChat = (chatId: TelegramId) =>
    send('getChat', { chat_id: Number(chatId) }).catch(inaccessible("Telegram chat isn't accessible"));
  const readBasicGroup = (basicGroupId: string) =>
    send('getBasicGroup', { basic_group_id: Number(basicGroupId) }).catch(
      inaccessible("Couldn't read Telegram basic-group metadata"),
    );

  /** Updates the chat in the mirror, and the basic group that it replaces. */
  async function refresh(chat: Td.chat, basicGroupId?: string): Promise<void> {
    await Promise.all([
      basicGroupId && entities.primeBasicGroup({ basicGroupId }),
      entities.primeChat({ chatId: chat.id }),
    ]);
  }

  async function follow(chatId: string, supergroup_id: number, staleBasicGroupId?: string) {
    if (!supergroup_id) {
      throw new ManagedSupergroupResolutionError(
        'upgrade_alias_missing',
        'This basic group is inactive but has no supergroup replacement.',
      );
    }
    const chat = await send('createSupergroupChat', { supergroup_id, force: false });
    await refresh(chat, staleBasicGroupId);
    return supergroupResolution(chatId, chat, 'followed');
  }

  async function followOrKeep(chatId: string, basicGroupId: string): Promise<SupergroupResolution> {
    const group = await readBasicGroup(basicGroupId);
    return isReplaced(group)
      ? follow(chatId, group.upgraded_to_supergroup_id, basicGroupId)
      : basicResolution(chatId, basicGroupId);
  }

  async function resolveBasicGroup(chatId: string, basicGroupId: string): Promise<SupergroupResolution> {
    const knownChatId = options.findCanonicalSupergroupChatIdForBasicGroup?.(basicGroupId);
    if (knownChatId && knownChatId !== chatId) {
      const known = await readChat(knownChatId);
      await refresh(known, basicGroupId);
      return supergroupResolution(chatId, known, 'followed');
    }
    const group = await readBasicGroup(basicGroupId);
    if (isReplaced(group)) return follow(chatId, group.upgraded_to_supergroup_id, basicGroupId);
    if (group.status._ !== 'chatMemberStatusCreator') {
      await entities.primeBasicGroup({ basicGroupId });
      return basicResolution(chatId, basicGroupId);
    }
    // A refusal may mean that it has just been upgraded elsewhere; otherwise it can be managed as it is.
    const upgraded = await send('upgradeBasicGroupChatToSupergroupChat', { chat_id: Number(chatId) }).catch(
      () => null,
    );
    if (!upgraded) return followOrKeep(chatId, basicGroupId);
    await refresh(upgraded, basicGroupId);
    return supergroupResolution(chatId, upgraded, 'upgraded');
  }

  return {
    async resolve(askedId) {
      const chatId = String(askedId);
      const chat = await readChat(chatId);
      if (chat.type._ === 'chatTypeSupergroup') {
        await refresh(chat);
        return supergroupResolution(chatId, chat, 'asked');
      }
      const basicGroupId = basicGroupIdOf(chat);
      if (!basicGroupId) {
        throw new ManagedSupergroupResolutionError(
          'unsupported_chat_type',
          'Only Telegram groups can be onboarded to a workspace.',
        );
      }
      return resolutions.run(basicGroupId, () => resolveBasicGroup(chatId, basicGroupId));
    },

    async resolveExistingUpgrade(chatId) {
      const chat = await readChat(chatId);
      if (chat.type._ === 'chatTypeSupergroup') return supergroupResolution(chatId, chat, 'asked');
      const basicGroupId = basicGroupIdOf(chat);
      return basicGroupId ? followOrKeep(chatId, basicGroupId) : null;
    },

    async resolveKnownBasicGroup(chatId, basicGroupId) {
      const group = await entities.primeBasicGroup({ basicGroupId });
      if (!group) {
        throw new ManagedSupergroupResolutionError(
          'chat_inaccessible',
          "Couldn't refresh Telegram basic-group metadata.",
        );
      }
      return isReplaced(group)
        ? follow(chatId, group.upgraded_to_supergroup_id)
        : basicResolution(chatId, basicGroupId);
    },

    resolveKnownUpgradeAlias: (chatId, _basicGroupId, supergroupId) => follow(chatId, Number(supergroupId)),
    reverseResolve: createReverseResolver(send, options.clock, options.taskDrain),
  };
}
