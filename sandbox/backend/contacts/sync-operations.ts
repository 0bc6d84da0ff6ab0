/*
 * Serves the reads from which a member builds a copy of the contacts and labels and keeps it up to
 * date. A start operation freezes a list and returns the log's tip as `baselineCursor`; the client
 * then reads the pages and passes that cursor to the catch-up operation, which returns what was
 * logged later. The integrity operations hash the current state for comparison with the copy. Each
 * operation first gets the caller's `DirectoryView`, which decides what that member sees of
 * contacts, while labels are the same for every member.
 */
import { Refusal, refusals } from '../errors';
import type { OperationFamily, Services } from '../operations/family';
import { isoTime } from '../times';
import { FrozenLists, pageSize, SNAPSHOT_LIFETIME_MS, type SnapshotPageArgs } from './frozen-lists';
import { CONTACT_HASH_VERSION, contactsRoot, labelsRoot } from './hashes';
import { type Contact, concerns, type Label } from './records';
import { syncSchema } from './schema';
import type { DirectoryView } from './view';

interface WorkspaceArgs {
  organizationId: string;
}

interface CatchUpArgs extends WorkspaceArgs {
  /**
   * Optional in the type, but `changesAfter` refuses a call without it, so a client needs the
   * `baselineCursor` of a snapshot first.
   */
  cursor?: string | null;
  limit?: number | null;
}

/** For a member's copy of the contacts and labels: snapshot, catch-up, audit and live changes. */
export function contactSyncOperations({ contacts, clock }: Services): OperationFamily {
  // Created once per call of `contactSyncOperations`, outside the resolvers, because the start of
  // a snapshot and its later pages are separate requests that must find the same lists.
  const contactSnapshots = new FrozenLists<Contact>(clock);
  const labelSnapshots = new FrozenLists<Label>(clock);

  return {
    schema: syncSchema,
    resolvers: {
      contactSnapshotStart({ organizationId }: WorkspaceArgs, context) {
        const view = contacts.viewOf(context, organizationId);
        const { directory, policyRevision, userId } = view;
        // Freezing and reading `tipCursor` happen without an `await` between them, so no change
        // can fall between the list and its baseline and be missed by the catch-up.
        const started = contactSnapshots.freeze(view, directory.visibleTo(userId));
        return { ...started, organizationId, baselineCursor: directory.tipCursor, policyRevision };
      },

      snapshotContacts(args: SnapshotPageArgs, context) {
        const { items, nextToken, view } = contactSnapshots.read(
          contacts.viewOf(context, args.organizationId),
          args,
        );
        // The list holds contacts, not bundles: a bundle, with its rights, is made when its page
        // is read.
        return { items: items.map((contact) => view.bundle(contact)), nextToken };
      },

      syncContacts(args: CatchUpArgs, context) {
        const view = contacts.viewOf(context, args.organizationId);
        const { log, tipCursor } = view.directory;
        // The page is cut before the changes are filtered for this member. A limit of 50 may
        // therefore give few events or none, and up to three for each contact that is now hidden.
        const changes = changesAfter(view, log, ({ cursor }) => cursor, args);
        // Events contain the current state of a contact, so one for each contact is enough.
        const heard = changes.filter((change) => concerns(change, view.userId));
        // A later `set` replaces the value but keeps the key's place. Changes to A, B and A again
        // give A with its second change, then B.
        const lastOfEach = new Map(heard.map((change) => [change.after.id, change]));
        return {
          events: [...lastOfEach.values()].flatMap((change) => view.events(change)),
          nextCursor: changes.at(-1)?.cursor ?? tipCursor,
          tipCursor,
          policyRevision: view.policyRevision,
        };
      },

      // Hashes the same bundles that the sync operations send, for the contacts that this member
      // can see now. `auditCursor` tells up to which change a copy must have caught up before its
      // hash can be compared.
      contactIntegrityStart({ organizationId }: WorkspaceArgs, context) {
        const view = contacts.viewOf(context, organizationId);
        const { directory, policyRevision, userId } = view;
        const bundles = directory.visibleTo(userId).map((contact) => view.bundle(contact));
        return {
          auditId: directory.newId('snapshot'),
          organizationId,
          auditCursor: directory.tipCursor,
          policyRevision,
          rootHash: contactsRoot(bundles),
          count: bundles.length,
          hashVersion: CONTACT_HASH_VERSION,
          expiresAt: isoTime(clock() + SNAPSHOT_LIFETIME_MS),
        };
      },

      contactAttributeSnapshotStart({ organizationId }: WorkspaceArgs, context) {
        const view = contacts.viewOf(context, organizationId);
        const { labels, labelTipCursor } = view.directory;
        return { ...labelSnapshots.freeze(view, [...labels.values()]), baselineCursor: labelTipCursor };
      },

      snapshotContactAttributes: (args: SnapshotPageArgs, context) =>
        labelSnapshots.read(contacts.viewOf(context, args.organizationId), args),

      // Log entries are the options themselves and their `rev` serves as the cursor. Nothing is
      // merged here, so an option that was logged twice within the page is sent twice.
      syncContactAttributes(args: CatchUpArgs, context) {
        const view = contacts.viewOf(context, args.organizationId);
        const { labelLog, labelTipCursor } = view.directory;
        const changes = changesAfter(view, labelLog, ({ rev }) => rev, args);
        return {
          events: changes.map((option) => ({ op: option.deleted ? 'REMOVE' : 'UPSERT', option })),
          nextCursor: changes.at(-1)?.rev ?? labelTipCursor,
          tipCursor: labelTipCursor,
        };
      },

      contactAttributeIntegrityStart({ organizationId }: WorkspaceArgs, context) {
        const { labels, labelTipCursor } = contacts.viewOf(context, organizationId).directory;
        return {
          auditCursor: labelTipCursor,
          count: labels.size,
          rootHash: labelsRoot([...labels.values()]),
        };
      },
    },
    admissions: {
      onContactWorkspaceProjectionChanged: ({ organizationId }: WorkspaceArgs, context) =>
        contacts.viewOf(context, organizationId),
      onMyContactProjectionChanged(
        { organizationId, viewerId }: WorkspaceArgs & { viewerId: string },
        context,
      ) {
        // `viewerId` comes from the subscriber, so it must match the user of the context;
        // otherwise a member could listen to another member's personal changes.
        if (contacts.viewOf(context, organizationId).userId !== viewerId) {
          throw refusals.forbidden('these are the contacts of somebody else');
        }
      },
    },
  };
}

/** The next page of a log; fails when entries after the cursor have already been discarded. */
function changesAfter<Entry>(
  { directory }: DirectoryView,
  log: readonly Entry[],
  cursorOf: (entry: Entry) => string,
  { cursor, limit }: CatchUpArgs,
): Entry[] {
  // Cursors are compared as text, which works because they have a fixed length and sort in the
  // order of issue.
  const later = log.filter((entry) => cursorOf(entry) > (cursor ?? ''));
  // Looks at the oldest entry after the cursor. If `oldestUsableCursor` is 20, cursor 15 with a
  // next entry at 18 is refused, while cursor 20 with a next entry at 21 passes. With no later
  // entry the page is empty, and the callers answer with the tip as `nextCursor`.
  if (!cursor || (later[0] && cursorOf(later[0]) <= directory.oldestUsableCursor)) {
    throw new Refusal('CONTACT_CURSOR_EXPIRED', 'CursorError');
  }
  return later.slice(0, pageSize(limit));
}
