import type { WorkspaceDescription, World } from '../world/types';
import { createCursorSource } from './cursors';
import { membershipId, type OrgPatchEvent } from './records';
import { type Draft, Workspace, type WorkspaceChange } from './workspace';

/** The state that the backend keeps: every workspace, and who is told when one changes. */
export class BackendWorld {
  private readonly workspaces = new Map<string, Workspace>();
  private readonly listeners = new Set<(change: WorkspaceChange) => void>();
  private readonly cursors = createCursorSource();
  private lastNumber = 1000;

  constructor(
    /** The story that the world began with; it does not follow later changes. */
    readonly description: World,
    private readonly clock: () => number,
  ) {
    for (const workspace of description.workspaces) this.tellHistory(workspace);
  }

  /** The workspace with that id, deleted ones included. */
  workspace(id: string): Workspace | undefined {
    return this.workspaces.get(id);
  }

  /** The workspaces that have not been deleted. */
  activeWorkspaces(): Workspace[] {
    return [...this.workspaces.values()].filter((workspace) => workspace.organization.status === 'active');
  }

  /** Begins a workspace; its first change must write its organization record. */
  createWorkspace(work: (draft: Draft, id: string) => void): WorkspaceChange {
    const id = this.newId('workspace');
    const workspace = new Workspace(id, this.cursors);
    const change = workspace.change(this.clock(), (draft) => work(draft, id));
    this.workspaces.set(id, workspace);
    this.announce(change);
    return change;
  }

  /** Changes a workspace, tells the listeners and answers the events. */
  change(workspace: Workspace, work: (draft: Draft) => void): OrgPatchEvent[] {
    const change = workspace.change(this.clock(), work);
    if (change.events.length > 0) this.announce(change);
    return change.events;
  }

  /** Calls the listener after every change; answers what ends that. */
  onChange(listener: (change: WorkspaceChange) => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  newId(kind: 'workspace' | 'subgroup' | 'chat' | 'job' | 'snapshot' | 'audit' | 'session'): string {
    this.lastNumber += 1;
    return `${kind}-${this.lastNumber}`;
  }

  private announce(change: WorkspaceChange): void {
    for (const listener of [...this.listeners]) listener(change);
  }

  /** Replays how the described workspace came about, so that its log and feed have a past. */
  private tellHistory(described: WorkspaceDescription): void {
    const workspace = new Workspace(described.id, this.cursors);
    this.workspaces.set(described.id, workspace);
    const steps = historyOf(described).sort((one, other) => one.atMs - other.atMs);
    for (const step of steps) workspace.change(step.atMs, step.work);
  }
}

interface HistoryStep {
  atMs: number;
  work: (draft: Draft) => void;
}

export function isoTime(atMs: number): string {
  return new Date(atMs).toISOString();
}

function historyOf(described: WorkspaceDescription): HistoryStep[] {
  const organizationId = described.id;
  const subgroupStart = new Map(described.subgroups.map((subgroup) => [subgroup.id, subgroup.createdAtMs]));
  const beginning: HistoryStep = {
    atMs: described.createdAtMs,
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
  return [beginning, ...members, ...subgroups, ...chats];
}
