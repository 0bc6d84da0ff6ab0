/*
 * Turns the description of a workspace into steps that build its records as if they had come about
 * over time. Nothing is written here: each step pairs a time with a function that works on a
 * draft, and the caller has to run the steps in order of `atMs`. Where a member or chat would come
 * before its subgroup, the step is moved to just after the subgroup's creation. Some steps also
 * tell who did what, next to the record they put.
 */
import type { WorkspaceDescription } from '../world/types';
import { membershipId } from './records';
import { isoTime } from './times';
import type { Draft } from './workspace';

/** One change of the past. */
export interface HistoryStep {
  /**
   * When the step takes place, which can be later than the dates inside the record it writes.
   */
  atMs: number;
  work: (draft: Draft) => void;
}

/** Creates a described workspace: each record is written at its own time, in no particular order. */
export function historyOf(described: WorkspaceDescription): HistoryStep[] {
  const organizationId = described.id;
  // Lets the chats below look up when their subgroup comes into being.
  const subgroupStart = new Map(described.subgroups.map((subgroup) => [subgroup.id, subgroup.createdAtMs]));
  const beginning: HistoryStep = {
    atMs: described.createdAtMs,
    // The counts start at 0 whatever the description lists, since members, subgroups and chats are
    // put by steps of their own.
    work: (draft) =>
      draft.put({
        __typename: 'Organization',
        id: organizationId,
        name: described.name,
        creatorTelegramId: described.creatorId,
        creationDate: isoTime(described.createdAtMs),
        subgroupsCount: 0,
        chatsCount: 0,
        usersCount: 0,
        avatarType: described.avatar.type,
        avatarColor: described.avatar.color,
        avatarIcon: described.avatar.icon,
        avatarImage: null,
        quickLinks: described.quickLinks,
        status: 'active',
      }),
  };
  // An open invitation has no joining time, so its step falls on the time of the invitation.
  // Somebody invited at 1000 who joined at 5000 gets a single step at 5000, and its record holds
  // both dates.
  const members = described.members.map(
    (member): HistoryStep => ({
      atMs: member.joinedAtMs ?? member.invitedAtMs,
      work(draft) {
        draft.put({
          __typename: 'Membership',
          id: membershipId(organizationId, member.telegramUserId),
          organizationId,
          entityId: organizationId,
          entityType: 'organization',
          telegramUserId: member.telegramUserId,
          role: member.role,
          joinedAt: member.joinedAtMs === null ? null : isoTime(member.joinedAtMs),
          invitationStatus: member.invitation,
          invitedByTelegramId: member.invitedById,
          invitedAt: member.invitedById === null ? null : isoTime(member.invitedAtMs),
          invitationNote: member.invitationNote,
          status: 'active',
        });
        // Without an inviter there is no actor to name, so only the record is written.
        if (member.invitedById === null) return;
        draft.tell({
          category: 'member',
          action: 'invited',
          actorId: member.invitedById,
          origin: 'user',
          targetId: member.telegramUserId,
        });
      },
    }),
  );
  // Each subgroup yields its own creation followed by one step per member, at least 1 ms later.
  // With a subgroup created at 2000, a member who joined at 1500 is written at 2001.
  const subgroups = described.subgroups.flatMap((subgroup): HistoryStep[] => [
    {
      atMs: subgroup.createdAtMs,
      work(draft) {
        draft.put({
          __typename: 'Subgroup',
          id: subgroup.id,
          organizationId,
          name: subgroup.name,
          creatorTelegramId: subgroup.creatorId,
          creationDate: isoTime(subgroup.createdAtMs),
          chatsCount: 0,
          usersCount: 0,
          avatarType: subgroup.avatar.type,
          avatarColor: subgroup.avatar.color,
          avatarIcon: subgroup.avatar.icon,
          avatarImage: null,
          status: 'active',
        });
        draft.tell({
          category: 'subgroup',
          action: 'created',
          actorId: subgroup.creatorId,
          origin: 'user',
          targetId: subgroup.id,
          targetName: subgroup.name,
        });
      },
    },
    ...subgroup.members.map(
      (member): HistoryStep => ({
        atMs: Math.max(member.joinedAtMs, subgroup.createdAtMs + 1),
        // `joinedAt` keeps the described time even if the step was moved. The id is made from the
        // subgroup, not the workspace, so this record stands beside the person's workspace
        // membership.
        work: (draft) =>
          draft.put({
            __typename: 'Membership',
            id: membershipId(subgroup.id, member.telegramUserId),
            organizationId,
            entityId: subgroup.id,
            entityType: 'subgroup',
            telegramUserId: member.telegramUserId,
            role: member.role,
            joinedAt: isoTime(member.joinedAtMs),
            invitationStatus: 'accepted',
            invitedByTelegramId: null,
            invitedAt: null,
            invitationNote: null,
            status: 'active',
          }),
      }),
    ),
  ]);
  // A chat waits for its subgroup in the same way: onboarded at 1500 into a subgroup of 2000, it
  // is written at 2001. A chat without a subgroup finds no start time, so the bound is 0 + 1 and
  // its own time wins.
  const chats = described.chats.map(
    (chat): HistoryStep => ({
      atMs: Math.max(chat.onboardedAtMs, (subgroupStart.get(chat.subgroupId ?? '') ?? 0) + 1),
      work(draft) {
        draft.put({
          __typename: 'GroupChat',
          id: chat.id,
          organizationId,
          telegramChatId: chat.telegramChatId,
          onboardedByOrgId: organizationId,
          onboardedByUserId: chat.onboardedById,
          subgroupAddedByUserId: chat.subgroupAddedById,
          subgroupId: chat.subgroupId,
          creationDate: isoTime(chat.onboardedAtMs),
          type: chat.type,
          status: 'active',
        });
        draft.tell({
          category: 'chat',
          action: 'onboarded',
          actorId: chat.onboardedById,
          origin: 'user',
          targetId: chat.id,
        });
      },
    }),
  );
  // Grouped by kind, not sorted: a subgroup's step at 2000 stands ahead of a chat's at 1500.
  return [beginning, ...members, ...subgroups, ...chats];
}
