import { type Clock, failAfter } from '../../shared/concurrency';
import { syncDocuments } from '../../shared/graphql';
import type {
  GroupChat,
  Membership,
  Organization,
  OrgEntityType,
  OrgPatchEvent,
  QuickLink,
  Subgroup,
} from '../../shared/workspace-records';
import type { GraphqlClient, Variables } from './client';

const CALL_TIMEOUT_MS = 20_000;
/** Items a page of a snapshot or a manifest. */
const SNAPSHOT_PAGE_SIZE = 500;
/** Events a page of the change feed. */
const SYNC_PAGE_SIZE = 200;

/** Where the next page starts: any JSON value, sent back as received; null for the first page. */
export type PageToken = unknown;

export interface BootstrapAnswer {
  bootstrap?: { organizations?: Organization[] | null; memberships?: Membership[] | null } | null;
}

interface SnapshotPage<Item> {
  items?: Item[] | null;
  pageInfo?: { nextToken?: PageToken } | null;
}

interface SnapshotStartAnswer {
  orgId?: string;
  snapshotId?: string;
  baselineCursor?: string;
}

interface QuickLinksAnswer {
  organizationId: string;
  links: QuickLink[];
  linksIsSet?: boolean | null;
  revision: string;
}

interface SyncPage {
  orgId?: string;
  events?: OrgPatchEvent[] | null;
  nextCursor?: string | null;
  tipCursor?: string | null;
}

export interface IntegrityStartAnswer {
  auditCursor: string;
  hashVersion: number | string;
  rootHash: string;
  rootStatus?: string | null;
  latestTipCursor?: string | null;
}

interface SnapshotPageRequest {
  orgId: string;
  snapshotId: string;
  nextToken: PageToken;
}

/**
 * The sync engine's requests to the backend. Each call returns the data by root field, or fails after 20 s.
 */
export class SyncApi {
  constructor(
    private readonly gql: GraphqlClient,
    private readonly clock: Clock,
  ) {}

  setIdToken(token: string): void {
    this.gql.setIdToken(token);
  }

  bootstrap() {
    return this.call<BootstrapAnswer>('bootstrap', syncDocuments.bootstrap);
  }

  snapshotStart(orgId: string) {
    return this.call<{ snapshotStart?: SnapshotStartAnswer }>('snapshotStart', syncDocuments.snapshotStart, {
      orgId,
    });
  }

  organizationQuickLinks(orgId: string) {
    return this.call<{ organizationQuickLinks: QuickLinksAnswer }>(
      'organizationQuickLinks',
      syncDocuments.organizationQuickLinks,
      { orgId },
    );
  }

  snapshotSubgroups(orgId: string, snapshotId: string) {
    return this.call<{ snapshotSubgroups?: Subgroup[] | null }>(
      'snapshotSubgroups',
      syncDocuments.snapshotSubgroups,
      { orgId, snapshotId },
    );
  }

  snapshotChatsPage({ orgId, snapshotId, nextToken }: SnapshotPageRequest) {
    return this.call<{ snapshotChats?: SnapshotPage<GroupChat> }>(
      'snapshotChatsPage',
      syncDocuments.snapshotChats,
      { orgId, snapshotId, nextToken, limit: SNAPSHOT_PAGE_SIZE },
    );
  }

  snapshotMembershipsPage({ orgId, snapshotId, nextToken }: SnapshotPageRequest) {
    return this.call<{ snapshotMemberships?: SnapshotPage<Membership> }>(
      'snapshotMembershipsPage',
      syncDocuments.snapshotMemberships,
      { orgId, snapshotId, nextToken, limit: SNAPSHOT_PAGE_SIZE },
    );
  }

  syncOrganizationPage({ orgId, cursor }: { orgId: string; cursor: string }) {
    return this.call<{ syncOrganization?: SyncPage }>(
      'syncOrganizationPage',
      syncDocuments.syncOrganization,
      {
        orgId,
        cursor,
        limit: SYNC_PAGE_SIZE,
      },
    );
  }

  integrityStart(orgId: string) {
    return this.call<{ integrityStart: IntegrityStartAnswer }>(
      'integrityStart',
      syncDocuments.integrityStart,
      {
        orgId,
      },
    );
  }

  /** The hashes of an audit's entities, page by page. */
  integrityManifestPage(request: { orgId: string; auditId: string; nextToken: PageToken }) {
    return this.call('integrityManifest', syncDocuments.integrityManifest, {
      ...request,
      limit: SNAPSHOT_PAGE_SIZE,
    });
  }

  /** Some entities of an audit with their payloads. */
  integrityEntities(request: { orgId: string; auditId: string; entityIds: string[] }) {
    return this.call('integrityEntities', syncDocuments.integrityEntities, request);
  }

  private call<Data>(name: string, document: string, variables?: Variables): Promise<Data> {
    return this.withTimeout(name, CALL_TIMEOUT_MS, () => this.gql.request<Data>(document, variables));
  }

  /** Gives the call up after `ms` milliseconds; a late response is dropped. */
  private withTimeout<T>(name: string, ms: number, call: () => Promise<T>): Promise<T> {
    return failAfter(this.clock, ms, call(), () => new Error(`GQL_TIMEOUT:${name}`));
  }
}

/**
 * A response without its page must fail: taken for an empty page, it would leave the workspace without its
 * records.
 */
export function requirePage<Page>(page: Page | null | undefined, errorPrefix: string): Page {
  if (!page) throw new Error(`${errorPrefix}_PAGE_MISSING`);
  return page;
}

type SnapshotItem = Subgroup | GroupChat | Membership;

/** Makes the records of a snapshot look like changes, so that both are applied in the same way. */
export function snapshotItemsToEvents(items: readonly SnapshotItem[], tsMs: number): OrgPatchEvent[] {
  return items.map((item) => ({
    cursor: item.rev ?? '',
    tsMs,
    op: 'UPSERT',
    entityType: kindOfItem(item),
    entityId: item.id,
    payload: item,
  }));
}

const kindByTypeName: Readonly<Record<string, OrgEntityType>> = {
  Subgroup: 'subgroup',
  GroupChat: 'group_chat',
  Membership: 'membership',
};

function kindOfItem(item: SnapshotItem): OrgEntityType {
  const fields = item as Partial<GroupChat & Membership> & { __typename?: string };
  const named = kindByTypeName[fields.__typename ?? ''];
  if (named) return named;
  if (fields.telegramUserId && fields.entityType) return 'membership';
  return fields.telegramChatId || fields.type ? 'group_chat' : 'subgroup';
}
