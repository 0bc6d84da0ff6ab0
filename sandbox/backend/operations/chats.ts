/*
 * Brings Telegram chats into a workspace, removes them, changes their type and moves them in and
 * out of subgroups. A resolver looks up the viewer's seat, checks rights and input, and then makes
 * its record changes and announcements inside one world change, whose events become the answer.
 * The functions that onboard and attach chats work on a draft handed to them, so the bulk jobs use
 * them too. A chat's record holds its subgroup id, so a chat is in one subgroup at most.
 */
import type { ManagedChatType } from '../../world/types';
import {
  existingChat,
  existingSubgroup,
  requireRight,
  requireSubgroupRight,
  type Seat,
  seatOf,
} from '../access';
import { refusals } from '../errors';
import { type GroupChat, noSubgroup } from '../records';
import { isoTime } from '../times';
import type { Draft } from '../workspace';
import type { BackendWorld } from '../world';
import { batchOf, type OperationFamily, type Services } from './family';
import { oneOf, requireAtMost } from './members';

/** The most chats that one request may name; more go through a bulk job. */
const MAX_CHATS_PER_REQUEST = 50;
/**
 * Shared with the bulk jobs, so that both ways of adding chats accept the same types.
 */
export const chatTypes: ManagedChatType[] = ['external', 'internal', 'shared'];

/** Telegram chats that a workspace manages, and their assignment to subgroups. */
export function chatOperations({ world, clock }: Services): OperationFamily {
  // Serves the mutations for one chat and for several. All ids are looked up before the change
  // begins, so an unknown chat refuses the whole request, whereas attachChats by itself would pass
  // over it.
  function attach(seat: Seat, subgroupId: string, chatIds: string[]) {
    requireSubgroupRight(seat, subgroupId, 'attachChats');
    for (const chatId of chatIds) existingChat(seat.workspace, chatId);
    return world.change(seat.workspace, (draft) => attachChats(draft, seat, subgroupId, chatIds));
  }

  return {
    schema,
    resolvers: {
      onboardChats({ input }: { input: OnboardChatsInput }, { viewer }) {
        const seat = seatOf(world, viewer, input.organizationId);
        requireRight(seat, 'onboardChats');
        requireAtMost(input.telegramChatIds, MAX_CHATS_PER_REQUEST);
        const type = oneOf(input.type ?? 'external', chatTypes);
        const events = world.change(seat.workspace, (draft) =>
          onboardChats(draft, world, seat, input.telegramChatIds, { type, atMs: clock() }),
        );
        return batchOf(input.organizationId, events);
      },

      offboardChat({ input }: { input: ChatInput }, { viewer }) {
        const seat = seatOf(world, viewer, input.organizationId);
        const chat = existingChat(seat.workspace, input.chatId);
        // Managers may remove any chat, other members only those they onboarded themselves.
        if (!seat.isManager && chat.onboardedByUserId !== seat.userId) {
          throw refusals.forbidden('only managers and whoever added the chat can remove it');
        }
        const events = world.change(seat.workspace, (draft) => {
          // The record stays, marked as removed and taken out of its subgroup. That lets
          // onboardChats find it later and bring it back under the same id.
          draft.patch('group_chat', chat.id, { ...outsideSubgroups, status: 'removed' });
          tellOfChat(draft, seat, chat, 'removed');
        });
        return batchOf(input.organizationId, events);
      },

      updateChatType({ input }: { input: ChatInput & { type: string } }, { viewer }) {
        const seat = seatOf(world, viewer, input.organizationId);
        requireRight(seat, 'changeChatTypes');
        const chat = existingChat(seat.workspace, input.chatId);
        const type = oneOf(input.type, chatTypes);
        const events = world.change(seat.workspace, (draft) => {
          draft.patch('group_chat', chat.id, { type });
          tellOfChat(draft, seat, chat, 'classification_changed');
        });
        return batchOf(input.organizationId, events);
      },

      addChatToSubgroup({ input }: { input: ChatInput & { subgroupId: string } }, { viewer }) {
        const seat = seatOf(world, viewer, input.organizationId);
        return batchOf(input.organizationId, attach(seat, input.subgroupId, [input.chatId]));
      },

      addChatsToSubgroup({ input }: { input: AddChatsToSubgroupInput }, { viewer }) {
        const seat = seatOf(world, viewer, input.organizationId);
        requireAtMost(input.chatIds, MAX_CHATS_PER_REQUEST);
        const events = attach(seat, input.subgroupId, input.chatIds);
        return batchOf(input.organizationId, events, ['group_chat', 'subgroup']);
      },

      removeChatFromSubgroup({ input }: { input: ChatInput & { subgroupId: string } }, { viewer }) {
        const seat = seatOf(world, viewer, input.organizationId);
        const subgroup = existingSubgroup(seat.workspace, input.subgroupId);
        const chat = existingChat(seat.workspace, input.chatId);
        // The named subgroup must be the chat's present one; otherwise a request based on an
        // outdated view could take the chat out of a subgroup it has since moved to.
        if (chat.subgroupId !== subgroup.id) throw refusals.invalid('The chat is not in this subgroup');
        const role = seat.workspace.subgroupMemberOf(subgroup.id, seat.userId)?.role;
        // Having added the chat counts only while the viewer is still a member of this subgroup.
        // Somebody who has left it has no role here and needs to be a manager.
        const addedIt = role === 'member' && chat.subgroupAddedByUserId === seat.userId;
        if (!seat.isManager && role !== 'team_lead' && !addedIt) {
          throw refusals.forbidden('only managers, team leads and whoever added the chat can take it out');
        }
        const events = world.change(seat.workspace, (draft) => {
          draft.patch('group_chat', chat.id, outsideSubgroups);
          // The announcement carries the subgroup's id and name, as the chat's own record no
          // longer points to it after the patch.
          const place = { subgroupId: subgroup.id, subgroupName: subgroup.name };
          tellOfChat(draft, seat, chat, 'subgroup_removed', place);
        });
        return batchOf(input.organizationId, events);
      },
    },
  };
}

/**
 * Both fields are reset together, so that no chat outside a subgroup still names whoever put it
 * into one.
 */
const outsideSubgroups = { subgroupId: noSubgroup, subgroupAddedByUserId: null };

/** Adds chats to the workspace; those that are in it already stay unchanged. */
export function onboardChats(
  draft: Draft,
  world: BackendWorld,
  seat: Seat,
  telegramChatIds: string[],
  options: { type: ManagedChatType; atMs: number },
): void {
  // Repeats are dropped beforehand, because the test for an active chat reads the workspace and
  // not the draft being filled.
  for (const telegramChatId of new Set(telegramChatIds)) {
    if (!/^-?\d+$/.test(telegramChatId)) throw refusals.invalid(`${telegramChatId} is no Telegram chat id`);
    const current = seat.workspace.chatByTelegramId(telegramChatId);
    if (current?.status === 'active') continue;
    // A removed chat keeps its old id, while an unknown one gets a new id. The rest is written
    // afresh in both cases: the viewer becomes the one who onboarded it, the date is now, and it
    // starts outside any subgroup.
    const chat = {
      __typename: 'GroupChat' as const,
      id: current?.id ?? world.newId('chat'),
      organizationId: seat.workspace.id,
      telegramChatId,
      onboardedByOrgId: seat.workspace.id,
      onboardedByUserId: seat.userId,
      subgroupAddedByUserId: null,
      subgroupId: null,
      creationDate: isoTime(options.atMs),
      type: options.type,
      status: 'active' as const,
    };
    draft.put(chat);
    tellOfChat(draft, seat, chat, 'onboarded');
  }
}

/** Moves chats into a subgroup, out of their previous one. */
export function attachChats(draft: Draft, seat: Seat, subgroupId: string, chatIds: string[]): void {
  const subgroupName = draft.get('subgroup', subgroupId)?.name;
  for (const chatId of new Set(chatIds)) {
    const chat = draft.get('group_chat', chatId);
    // Chats that are missing, removed or already in the subgroup are skipped without an
    // announcement, so repeating a request changes nothing.
    if (chat?.status !== 'active' || chat.subgroupId === subgroupId) continue;
    // Who added the chat is stored because removeChatFromSubgroup later allows that member to take
    // it out again.
    draft.patch('group_chat', chatId, { subgroupId, subgroupAddedByUserId: seat.userId });
    tellOfChat(draft, seat, chat, 'subgroup_added', { subgroupId, subgroupName });
  }
}

/**
 * Announces an action on a chat in the name of the seat's user. Without a place, the entry has no
 * subgroup fields at all.
 */
function tellOfChat(
  draft: Draft,
  seat: Seat,
  chat: Pick<GroupChat, 'id'>,
  action: string,
  place: { subgroupId?: string; subgroupName?: string } = {},
): void {
  draft.tell({
    category: 'chat',
    action,
    actorId: seat.userId,
    origin: 'user',
    targetId: chat.id,
    ...place,
  });
}

interface OnboardChatsInput {
  organizationId: string;
  telegramChatIds: string[];
  type?: string | null;
}

/**
 * The part shared by the mutations on a single chat; those that need a type or a subgroup add it
 * where they are defined.
 */
interface ChatInput {
  organizationId: string;
  chatId: string;
}

interface AddChatsToSubgroupInput {
  organizationId: string;
  subgroupId: string;
  chatIds: string[];
}

/**
 * GraphQL hands ID values over as strings even if a client sends whole numbers, so Telegram chat
 * ids reach the resolvers as text.
 */
const schema = /* GraphQL */ `
  input OnboardChatsInput {
    organizationId: ID!
    telegramChatIds: [ID!]!
    type: String
  }

  input OffboardChatInput {
    organizationId: ID!
    chatId: ID!
  }

  input UpdateChatTypeInput {
    organizationId: ID!
    chatId: ID!
    type: String!
  }

  input AddChatToSubgroupInput {
    organizationId: ID!
    subgroupId: ID!
    chatId: ID!
  }

  input AddChatsToSubgroupInput {
    organizationId: ID!
    subgroupId: ID!
    chatIds: [ID!]!
  }

  input RemoveChatFromSubgroupInput {
    organizationId: ID!
    subgroupId: ID!
    chatId: ID!
  }

  extend type Mutation {
    onboardChats(input: OnboardChatsInput!): OrgPatchBatch
    offboardChat(input: OffboardChatInput!): OrgPatchBatch
    updateChatType(input: UpdateChatTypeInput!): OrgPatchBatch
    addChatToSubgroup(input: AddChatToSubgroupInput!): OrgPatchBatch
    addChatsToSubgroup(input: AddChatsToSubgroupInput!): OrgPatchBatch
    removeChatFromSubgroup(input: RemoveChatFromSubgroupInput!): OrgPatchBatch
  }
`;
