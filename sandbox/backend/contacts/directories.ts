/*
 * Keeps one contact directory for each workspace and passes the changes of them all to a shared
 * set of listeners. Operations come in through `viewOf`, which checks the membership and wraps the
 * directory in the view of that member. Changes of the workspace that may affect rights are handed
 * to its directory.
 */
import { describeContacts } from '../../world/contacts';
import { seatOf } from '../access';
import type { Viewer } from '../identity';
import type { Workspace, WorkspaceChange } from '../workspace';
import type { BackendWorld } from '../world';
import { Directory, type DirectoryListener } from './directory';
import { DirectoryView } from './view';

/** The contact directory of every workspace, each made when it is first asked for. */
export class ContactDirectories {
  private readonly directories = new Map<Workspace, Directory>();
  private readonly listeners = new Set<DirectoryListener>();

  constructor(
    private readonly world: BackendWorld,
    private readonly clock: () => number,
    private readonly contactCount?: number,
  ) {
    world.onChange((change) => {
      // A directory that isn't made yet needs no notice, since `create` brings it up to date.
      if (changesRights(change)) this.directories.get(change.workspace)?.followWorkspace();
    });
  }

  of(organizationId: string): Directory {
    const workspace = this.world.workspace(organizationId);
    if (!workspace) throw new Error(`There is no workspace ${organizationId}`);
    return this.directories.get(workspace) ?? this.create(workspace);
  }

  /** Fails unless the viewer is a member of the workspace. */
  viewOf({ viewer }: { viewer: Viewer & { telegramUserId: string } }, organizationId: string): DirectoryView {
    const { userId } = seatOf(this.world, viewer, organizationId);
    return new DirectoryView(this.of(organizationId), userId);
  }

  /** Tells the listener of every change; returns a function that unsubscribes. */
  listen(listener: DirectoryListener): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  private create(workspace: Workspace): Directory {
    const story = this.world.description;
    const described = story.workspaces.find(({ id }) => id === workspace.id);
    // A workspace that the world's description doesn't know starts with no labels and no contacts.
    const directory = new Directory(
      workspace,
      described ? describeContacts(story, described, this.contactCount) : { labels: [], contacts: [] },
      this.clock,
      {
        onContactChanged: (...args) => {
          // The set is read at each change, so listeners added after the directory was made are
          // told too.
          for (const listener of this.listeners) listener.onContactChanged(...args);
        },
        onLabelChanged: (...args) => {
          for (const listener of this.listeners) listener.onLabelChanged(...args);
        },
      },
    );
    // Stored before it follows the workspace, so a listener that asks for it meanwhile gets this
    // one and doesn't create a second.
    this.directories.set(workspace, directory);
    directory.followWorkspace(); // people may have left since the world was created
    return directory;
  }
}

/**
 * Any membership event counts, but a subgroup only when its status differs from before: renaming
 * an active one doesn't count, while a new one, with no previous record, does.
 */
function changesRights({ events, previous }: WorkspaceChange): boolean {
  return events.some(
    ({ entityType, cursor, payload }) =>
      entityType === 'membership' ||
      (entityType === 'subgroup' && previous.get(cursor)?.status !== payload.status),
  );
}
