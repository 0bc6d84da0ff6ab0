import type { WorkspaceDescription, World } from '../world/types';
import { createCursorSource } from './cursors';
import { historyOf } from './history';
import type { OrgPatchEvent } from './records';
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

  newId(
    kind: 'workspace' | 'subgroup' | 'chat' | 'job' | 'snapshot' | 'audit' | 'session' | 'feedback',
  ): string {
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
