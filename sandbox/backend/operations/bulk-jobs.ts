/*
 * Runs four kinds of long-list jobs through one set of functions, with a table supplying what
 * differs: rights, checks, changes and field names. Creating a job checks the right and the
 * announced count, uploads collect items in a set, and a commit starts the background work only
 * when the set has exactly the announced size. The request that commits does not wait for that
 * work, so clients learn the outcome by querying the job. Resolvers and schema are both generated
 * from the table, which keeps their names in step.
 */
import type { ManagedChatType } from '../../world/types';
import { requireRight, requireSubgroupRight, type Seat, seatOf } from '../access';
import { Refusal, refusals } from '../errors';
import { membershipId } from '../records';
import { isoTime } from '../times';
import type { Draft } from '../workspace';
import { attachChats, chatTypes, onboardChats } from './chats';
import type { OperationFamily, RequestContext, Resolver, Services } from './family';
import { canBeInvited, invite, oneOf, requireAtMost, seatInSubgroup } from './members';

/** Fewer items go through the ordinary mutations. */
const MIN_ITEMS = 51;
/**
 * With at most 500 items per upload, a job of 10,000 needs at least 20 uploads.
 */
const MAX_ITEMS = 10_000;
const MAX_ITEMS_PER_UPLOAD = 500;
/** How many records a job changes at once; other requests are handled in between. */
const ITEMS_PER_STEP = 200;

/** One of the four kinds of job; they differ in what their items are and in the names of their fields. */
interface JobKind {
  /** The part that its operation names contain, as in `CreateBulkMembershipJob`. */
  name: string;
  /**
   * Decides whether the generated schema demands a subgroupId; the functions below do not read it.
   */
  isForSubgroup: boolean;
  /** Further fields of the create input, in the schema language. */
  createFields: string;
  /** The job's fields for the number of items announced, received, changed and unchanged. */
  counts: { expected: string; uploaded: string; changed: string; unchanged?: string };
  /** The upload input's field that holds the items. */
  items: string;
  /** Fails unless the viewer may start such a job. */
  authorize(seat: Seat, input: CreateInput): void;
  /** Whether the item has to be changed; fails when it cannot be. */
  isOpen(seat: Seat, job: Job, item: string): boolean;
  /**
   * Makes the change for the items of one step that isOpen let through; the list may be empty.
   */
  apply(draft: Draft, services: Services, job: Job, seat: Seat, items: string[]): void;
}

/**
 * To add a kind, add an entry: the resolvers and the schema are built by looping over this list.
 * The names under counts and items must be valid GraphQL field names, because they are pasted into
 * the schema.
 */
const jobKinds: JobKind[] = [
  {
    name: 'ChatOnboarding',
    isForSubgroup: false,
    createFields: 'type: String',
    counts: {
      expected: 'expectedItemCount',
      uploaded: 'uploadedItemCount',
      changed: 'changedChatCount',
      unchanged: 'alreadyActiveCount',
    },
    items: 'telegramChatIds',
    authorize: (seat) => requireRight(seat, 'onboardChats'),
    // A chat the workspace does not know gives undefined, which also differs from 'active', so
    // both new and removed chats are open.
    isOpen: (seat, _job, item) => seat.workspace.chatByTelegramId(item)?.status !== 'active',
    apply: (draft, { world, clock }, job, seat, items) =>
      onboardChats(draft, world, seat, items, { type: job.type, atMs: clock() }),
  },
  {
    name: 'Membership',
    isForSubgroup: false,
    createFields: 'invitationNote: String',
    counts: {
      expected: 'expectedItemCount',
      uploaded: 'uploadedItemCount',
      changed: 'changedMemberCount',
    },
    items: 'targetUserTelegramIds',
    authorize: (seat) => requireRight(seat, 'inviteMembers'),
    // People who cannot be invited are counted as unchanged. This kind names no field for that
    // count, so its answers leave the number out.
    isOpen: (seat, _job, item) => canBeInvited(seat.workspace.memberOf(item)),
    apply: (draft, { clock }, job, seat, items) =>
      invite(draft, seat, items, { role: 'member', invitationNote: job.invitationNote, atMs: clock() }),
  },
  {
    name: 'SubgroupMembership',
    isForSubgroup: true,
    createFields: '',
    counts: {
      expected: 'expectedMemberCount',
      uploaded: 'uploadedMemberCount',
      changed: 'changedMemberCount',
      unchanged: 'alreadyAssignedCount',
    },
    items: 'telegramUserIds',
    authorize: (seat, input) => void requireSubgroupRight(seat, input.subgroupId ?? '', 'addMembers'),
    // Somebody outside the workspace makes the whole job fail, whereas somebody already active in
    // the subgroup is merely counted as unchanged.
    isOpen(seat, job, item) {
      if (!seat.workspace.memberOf(item)) throw refusals.unknownMember();
      return seat.workspace.find('membership', membershipId(job.subgroupId, item))?.status !== 'active';
    },
    apply(draft, { clock }, job, seat, items) {
      for (const item of items) {
        seatInSubgroup(draft, seat, job.subgroupId, item, { role: 'member', atMs: clock() });
      }
    },
  },
  {
    name: 'SubgroupChatAssignment',
    isForSubgroup: true,
    createFields: '',
    counts: {
      expected: 'expectedChatCount',
      uploaded: 'uploadedChatCount',
      changed: 'changedChatCount',
      unchanged: 'alreadyAssignedCount',
    },
    items: 'groupChatIds',
    authorize: (seat, input) => void requireSubgroupRight(seat, input.subgroupId ?? '', 'attachChats'),
    // A missing or removed chat fails the job. A chat in another subgroup is open, since applying
    // the step moves it.
    isOpen(seat, job, item) {
      const chat = seat.workspace.find('group_chat', item);
      if (chat?.status !== 'active') throw refusals.unknownChat(item);
      return chat.subgroupId !== job.subgroupId;
    },
    apply: (draft, _services, job, seat, items) => attachChats(draft, seat, job.subgroupId, items),
  },
];

/**
 * Jobs move from UPLOADING to PROCESSING and end as COMPLETED or FAILED. Items are accepted in the
 * first state only, and no step leads back.
 */
type JobStatus = 'UPLOADING' | 'PROCESSING' | 'COMPLETED' | 'FAILED';

interface Job {
  kind: JobKind;
  id: string;
  organizationId: string;
  /** Empty for the kinds that need none. */
  subgroupId: string;
  /**
   * Filled for all kinds; a create input without a type gives 'external'.
   */
  type: ManagedChatType;
  invitationNote: string | null;
  expected: number;
  /**
   * A set, so an item sent twice counts once. Its size is reported as the uploaded count.
   */
  items: Set<string>;
  changed: number;
  unchanged: number;
  status: JobStatus;
  errorCode: string | null;
  errorDetails: string | null;
  /**
   * The workspace's tip cursor as read after the last step; stays null unless the job completes.
   */
  finalTipCursor: string | null;
  createdAtMs: number;
  updatedAtMs: number;
  completedAtMs: number | null;
}

/**
 * The index signature is there because the name of the count field depends on the kind, such as
 * expectedItemCount or expectedChatCount.
 */
interface CreateInput {
  organizationId: string;
  subgroupId?: string;
  type?: string | null;
  invitationNote?: string | null;
  [expectedCount: string]: unknown;
}

interface JobInput {
  organizationId: string;
  jobId: string;
  [items: string]: unknown;
}

/** Long lists of people or chats: announced, uploaded in slices, then processed in the background. */
export function bulkJobOperations(services: Services): OperationFamily {
  const { world, clock } = services;
  // Jobs live in memory, apart from the workspace records, and finished ones stay so that they can
  // still be queried.
  const jobs = new Map<string, Job>();

  // A job of another kind or workspace is refused exactly like an unknown id, so an id alone
  // reveals nothing. The comparison with kind also covers a missing job, whose kind reads as
  // undefined.
  function findJob(kind: JobKind, organizationId: string, jobId: string): Job {
    const job = jobs.get(jobId);
    if (job?.kind !== kind || job.organizationId !== organizationId) {
      throw refusals.invalid(`There is no job ${jobId}`);
    }
    return job;
  }

  function create(kind: JobKind, input: CreateInput, { viewer }: RequestContext): object {
    const seat = seatOf(world, viewer, input.organizationId);
    kind.authorize(seat, input);
    const expected = Number(input[kind.counts.expected]);
    // Both ends are inclusive: 50 items are refused, while 51 and 10,000 pass.
    if (expected < MIN_ITEMS || expected > MAX_ITEMS) {
      throw refusals.invalid(`A bulk job takes ${MIN_ITEMS} to ${MAX_ITEMS} items`);
    }
    const job: Job = {
      kind,
      id: world.newId('job'),
      organizationId: input.organizationId,
      subgroupId: input.subgroupId ?? '',
      type: oneOf(input.type ?? 'external', chatTypes),
      invitationNote: input.invitationNote ?? null,
      expected,
      items: new Set(),
      changed: 0,
      unchanged: 0,
      status: 'UPLOADING',
      errorCode: null,
      errorDetails: null,
      finalTipCursor: null,
      createdAtMs: clock(),
      updatedAtMs: clock(),
      completedAtMs: null,
    };
    jobs.set(job.id, job);
    return describe(job);
  }

  function upload(kind: JobKind, input: JobInput, { viewer }: RequestContext): object {
    seatOf(world, viewer, input.organizationId);
    const job = findJob(kind, input.organizationId, input.jobId);
    // Once committed, the set must not grow, because its size was compared with the announced
    // count and the work runs on a copy taken at that moment.
    if (job.status !== 'UPLOADING') throw refusals.invalid('The job has begun already');
    const items = input[kind.items] as string[];
    requireAtMost(items, MAX_ITEMS_PER_UPLOAD);
    // Sending a slice again after a lost answer does no harm: the same 500 items leave the size
    // where it was.
    for (const item of items) job.items.add(item);
    job.updatedAtMs = clock();
    return describe(job);
  }

  function commit(kind: JobKind, input: JobInput, context: RequestContext): object {
    seatOf(world, context.viewer, input.organizationId);
    const job = findJob(kind, input.organizationId, input.jobId);
    // A repeated commit reports the job's present state instead of starting a second run.
    if (job.status !== 'UPLOADING') return describe(job);
    // Too few and too many distinct items are both refused. Duplicates can cause the former: 60
    // announced items with one repeated leave 59 in the set.
    if (job.items.size !== job.expected) {
      throw refusals.invalid(`The job has ${job.items.size} of ${job.expected} items`);
    }
    // Set before the work starts, so that a second commit or a late upload finds the job closed.
    job.status = 'PROCESSING';
    // Deliberately not awaited, so the answer goes out while the job is still PROCESSING. Errors
    // from the steps are caught inside and end up on the job.
    void work(job, context);
    return describe(job);
  }

  // Handles the items in steps of 200, so 450 items take steps of 200, 200 and 50. Each step is
  // its own world change: when a later one fails, the earlier ones stay applied and the counts
  // still show them.
  async function work(job: Job, { viewer }: RequestContext): Promise<void> {
    try {
      const items = [...job.items];
      for (let start = 0; start < items.length; start += ITEMS_PER_STEP) {
        // Yields to the event loop before each step; without it a long job would hold up the other
        // requests until its end.
        await new Promise((resolve) => setImmediate(resolve));
        // Looked up anew in each step, since requests handled in between may have changed the
        // workspace or the viewer's place in it.
        const seat = seatOf(world, viewer, job.organizationId);
        const step = items.slice(start, start + ITEMS_PER_STEP);
        // The whole step is checked before any of it is applied, so an item that throws here
        // leaves its step without changes.
        const open = step.filter((item) => job.kind.isOpen(seat, job, item));
        world.change(seat.workspace, (draft) => job.kind.apply(draft, services, job, seat, open));
        job.changed += open.length;
        // With 30 of 200 items already in the wanted state, changed grows by 170 and unchanged by
        // 30.
        job.unchanged += step.length - open.length;
        job.updatedAtMs = clock();
      }
      job.status = 'COMPLETED';
      job.finalTipCursor = world.workspace(job.organizationId)?.tipCursor ?? null;
    } catch (error) {
      job.status = 'FAILED';
      // A refusal passes its own reason on as the error code if that is a string; anything else
      // becomes INTERNAL_ERROR, with the error's text in the details.
      const reason = error instanceof Refusal ? error.errorInfo?.reason : undefined;
      job.errorCode = typeof reason === 'string' ? reason : 'INTERNAL_ERROR';
      job.errorDetails = String(error);
    }
    // Reached after success and failure alike, so a completion time means that the job has ended,
    // not that it succeeded.
    job.completedAtMs = clock();
  }

  const resolvers: Record<string, Resolver> = {};
  for (const kind of jobKinds) {
    // The name 'Membership' yields createBulkMembershipJob, uploadBulkMembershipJobItems,
    // commitBulkMembershipJob and getBulkMembershipJob.
    const { name } = kind;
    Object.assign(resolvers, {
      [`createBulk${name}Job`]: ({ input }: { input: CreateInput }, context: RequestContext) =>
        create(kind, input, context),
      [`uploadBulk${name}JobItems`]: ({ input }: { input: JobInput }, context: RequestContext) =>
        upload(kind, input, context),
      [`commitBulk${name}Job`]: ({ input }: { input: JobInput }, context: RequestContext) =>
        commit(kind, input, context),
      // Unlike the mutations, the query takes its arguments directly and not wrapped in an input
      // object.
      [`getBulk${name}Job`](args: { organizationId: string; jobId: string }, { viewer }: RequestContext) {
        seatOf(world, viewer, args.organizationId);
        return describe(findJob(kind, args.organizationId, args.jobId));
      },
    });
  }
  return { schema: jobKinds.map(schemaOf).join('\n'), resolvers };
}

/** The job under the field names of its kind. */
function describe(job: Job): object {
  // The computed keys must match the fields that schemaOf declares for the same kind; as those are
  // non-null, a name that differed would make the query for it fail.
  const { expected, uploaded, changed, unchanged } = job.kind.counts;
  return {
    jobId: job.id,
    organizationId: job.organizationId,
    subgroupId: job.subgroupId,
    type: job.type,
    status: job.status,
    [expected]: job.expected,
    [uploaded]: job.items.size,
    [changed]: job.changed,
    ...(unchanged ? { [unchanged]: job.unchanged } : {}),
    finalTipCursor: job.finalTipCursor,
    errorCode: job.errorCode,
    errorDetails: job.errorDetails,
    createdAt: isoTime(job.createdAtMs),
    updatedAt: isoTime(job.updatedAtMs),
    completedAt: job.completedAtMs === null ? null : isoTime(job.completedAtMs),
  };
}

/**
 * Builds the types, inputs and operations of one kind. Parts that a kind lacks become empty lines,
 * which GraphQL ignores. Mutation and Query are extended rather than defined, so the four results
 * can be joined into one schema.
 */
function schemaOf({ name, isForSubgroup, createFields, counts, items }: JobKind): string {
  const subgroup = isForSubgroup ? 'subgroupId: ID!' : '';
  const unchanged = counts.unchanged ? `${counts.unchanged}: Int!` : '';
  return /* GraphQL */ `
  type Bulk${name}Job {
    jobId: ID!
    organizationId: ID!
    ${subgroup}
    type: String
    status: String!
    ${counts.expected}: Int!
    ${counts.uploaded}: Int!
    ${counts.changed}: Int!
    ${unchanged}
    finalTipCursor: String
    errorCode: String
    errorDetails: String
    createdAt: String!
    updatedAt: String!
    completedAt: String
  }

  input CreateBulk${name}JobInput {
    organizationId: ID!
    ${subgroup}
    ${counts.expected}: Int!
    ${createFields}
  }

  input UploadBulk${name}JobItemsInput {
    organizationId: ID!
    ${subgroup}
    jobId: ID!
    ${items}: [ID!]!
  }

  input CommitBulk${name}JobInput {
    organizationId: ID!
    ${subgroup}
    jobId: ID!
  }

  extend type Mutation {
    createBulk${name}Job(input: CreateBulk${name}JobInput!): Bulk${name}Job
    uploadBulk${name}JobItems(input: UploadBulk${name}JobItemsInput!): Bulk${name}Job
    commitBulk${name}Job(input: CommitBulk${name}JobInput!): Bulk${name}Job
  }

  extend type Query {
    getBulk${name}Job(organizationId: ID!, jobId: ID!): Bulk${name}Job
  }
`;
}
