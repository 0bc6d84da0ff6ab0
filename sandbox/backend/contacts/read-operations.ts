/*
 * Answers queries about a contact's notes, history, included people and possible new owners, and
 * lists a member's contact notifications. Queries about one contact go through `open`, which
 * resolves the view and then the contact. History and notifications are derived from the
 * directory's log on each request, whereas the list of included people is frozen at the start of a
 * snapshot and then read page by page.
 */
import type { OperationFamily, RequestContext, Services } from '../operations/family';
import { isoTime } from '../times';
import { FrozenLists, type PageArgs, pageOf, pageSize, type SnapshotPageArgs } from './frozen-lists';
import { accessRoot } from './hashes';
import { concerns, isVisibleTo } from './records';
import { readSchema } from './schema';
import { refuse } from './view';

export interface ContactArgs {
  organizationId: string;
  contactId: string;
}

/** The queries that are sent when somebody opens a contact. */
export function contactReadOperations({ contacts, clock }: Services): OperationFamily {
  // Created once for this family of operations, so that a snapshot begun by one request can be
  // read by later ones.
  const accessSnapshots = new FrozenLists<object>(clock);

  function open({ organizationId, contactId }: ContactArgs, context: RequestContext) {
    const view = contacts.viewOf(context, organizationId);
    return { view, contact: view.contact(contactId) };
  }

  /** Newest first. The activity excludes changes of notes. */
  function history(args: ContactArgs & PageArgs, context: RequestContext, withNotes: boolean) {
    // With three logged changes and a limit of 2, the first page holds the two latest and the
    // token `2`; the second holds the oldest change and the creation, with a null token.
    const { view, contact } = open(args, context);
    const entry = (id: string, kind: string, actorId: string | null, createdAt: string) => ({
      id,
      kind,
      payload: { eventType: kind, actorId, createdAt },
    });
    // Changes without a `before` are creations. They are left out because the creation is added
    // below from the contact itself, which also covers contacts that were there at the start and
    // have no log entry.
    const changes = view.directory.log
      .filter((change) => change.after.id === contact.id && change.before && concerns(change, view.userId))
      .filter(({ action }) => withNotes || !action.endsWith('_note'))
      .map(({ cursor, action, actorId, atMs }) => entry(cursor, action, actorId, isoTime(atMs)));
    const creation = entry(contact.lifecycleRev, 'contact_imported', null, contact.createdAt);
    return pageOf([...changes.reverse(), creation], args);
  }

  return {
    schema: readSchema,
    resolvers: {
      contactNotes(args: ContactArgs, context) {
        const { view, contact } = open(args, context);
        return view.notes(contact);
      },
      contactTimeline: (args: ContactArgs & PageArgs, context) => history(args, context, true),
      contactActivity: (args: ContactArgs & PageArgs, context) => history(args, context, false),

      contactAccessSnapshotStart(args: ContactArgs, context) {
        const { view, contact } = open(args, context);
        if (!view.capabilities(contact).canManageIncludedPeople) throw refuse('contact_owner_required');
        // The count, the hash and the frozen pages all come from this one array, so a reader who
        // joins the pages in order can check them against `rootHash`.
        const people = view.includedPeople(contact);
        return {
          ...accessSnapshots.freeze(view, people),
          accessRevision: contact.accessRev,
          policyRevision: view.policyRevision,
          count: people.length,
          rootHash: accessRoot(people),
        };
      },
      snapshotContactAccess: (args: SnapshotPageArgs, context) =>
        accessSnapshots.read(contacts.viewOf(context, args.organizationId), args),

      contactTransferCandidates(args: ContactArgs, context) {
        const { view, contact } = open(args, context);
        if (!view.capabilities(contact).canTransferOwnership)
          throw refuse('contact_ownership_transfer_not_allowed');
        return view.directory.workspace
          .active('membership')
          .filter(
            ({ entityType, invitationStatus }) =>
              entityType === 'organization' && invitationStatus === 'accepted',
          )
          .map(({ telegramUserId }) => telegramUserId)
          .filter((userId) => userId !== contact.ownerId);
      },

      contactNotifications(
        args: { organizationId: string; beforeCursor?: string | null; limit?: number },
        context,
      ) {
        // Cursors are compared as strings, and `beforeCursor` itself is excluded. The log runs
        // from oldest to newest, so the page is cut from its end and then reversed: of five
        // matches, a limit of 2 gives the fifth and fourth, and passing the fourth's id gives the
        // third and second. `pageSize` returns at least 1 for a limit of 0, which matters because
        // `slice(-0)` would return the whole list. `contactName` is the name at the time of the
        // change, but `subgroupName` is looked up now.
        const { directory, userId } = contacts.viewOf(context, args.organizationId);
        return directory.log
          .filter(
            (change) => (!args.beforeCursor || change.cursor < args.beforeCursor) && concerns(change, userId),
          )
          .filter(({ after }) => after.isDeleted || isVisibleTo(directory.contacts.get(after.id), userId))
          .slice(-pageSize(args.limit))
          .reverse()
          .map(({ cursor, after, action, atMs, actorId }) => ({
            id: cursor,
            contactId: after.id,
            contactName: after.name,
            eventType: action,
            createdAt: isoTime(atMs),
            actorId,
            subgroupId: after.subgroup?.id,
            subgroupName: after.subgroup && directory.workspace.find('subgroup', after.subgroup.id)?.name,
          }));
      },
    },
  };
}
