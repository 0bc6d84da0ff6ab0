import type { WorkspaceDescription, World } from '../world/types';
import { createCursorSource } from './cursors';
import { historyOf } from './history';
import type { OrgPatchEvent } from './records';
import { type Draft, Workspace, type WorkspaceChange } from './workspace';

/** The backend's state: every workspace, and the listeners to their changes. */
export class BackendWorld {
  private readonly workspaces = new Map<string, Workspace>();
  private readonly listeners = new Set<(change: WorkspaceChange) => void>();
  private readonly cursors = createCursorSource();
  private lastNumber = 1000;

  constructor(
    /** The description of the initial state; later changes don't affect it. */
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

  /** Creates a workspace; its first change must write its organization record. */
  createWorkspace(work: (draft: Draft, id: string) => void): WorkspaceChange {
    const id = this.newId('workspace');
    const workspace = new Workspace(id, this.cursors);
    const change = workspace.change(this.clock(), (draft) => work(draft, id));
    this.workspaces.set(id, workspace);
    this.announce(change);
    return change;
  }

  /** Changes a workspace, notifies the listeners and returns the events. */
  change(workspace: Workspace, work: (draft: Draft) => void): OrgPatchEvent[] {
    const change = workspace.change(this.clock(), work);
    if (change.events.length > 0) this.announce(change);
    return change.events;
  }

  /** Calls the listener after every change; returns a function that unsubscribes. */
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

  /** Replays the creation of the described workspace, so that its log and feed have a history. */
  private tellHistory(described: WorkspaceDescription): void {
    const workspace = new Workspace(described.id, this.cursors);
    this.workspaces.set(described.id, workspace);
    const steps = historyOf(described).sort((one, other) => one.atMs - other.atMs);
    for (const step of steps) workspace.change(step.atMs, step.work);
  }
}
