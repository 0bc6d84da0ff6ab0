/*
 * Checks that a client can rebuild a workspace from its event log alone, and that the root hash
 * follows fixed rules. The first test alternates between catching a replica up over HTTP and
 * stirring the workspace with random changes; each time the replica's hash must equal the one the
 * backend reports. At the end it compares whole records, and the stored counters with counts of
 * the records. The second test hashes handmade subgroups and compares the result with SHA-256 sums
 * built here from literal text.
 */
import { createHash } from 'node:crypto';
import { afterEach, expect, it } from 'vitest';
import { createRandom, generateWorld } from '../world';
import { ask } from './client';
import { type Backend, createBackend, stirWorkspace } from './index';
import { hashedEntities, rootHash } from './integrity';
import type { OrgPatchEvent, WorkspaceRecord } from './records';

const world = generateWorld({ workspaceSizes: [40] });
const orgId = world.workspaces[0]!.id;

let backend: Backend;
afterEach(() => backend.close());

const avatar = 'avatarType avatarColor avatarIcon avatarImage';
/**
 * The last comparison of the first test is field by field, so a field that is missing here would
 * be missing in the replica and fail it.
 */
const payload = `__typename
  ... on Organization { id name creatorTelegramId creationDate subgroupsCount chatsCount usersCount ${avatar}
    quickLinks { id displayText url description iconType iconValue } rev status }
  ... on Subgroup { id organizationId name creatorTelegramId creationDate chatsCount usersCount ${avatar} rev status }
  ... on GroupChat { id organizationId telegramChatId onboardedByOrgId onboardedByUserId subgroupAddedByUserId
    subgroupId creationDate type rev status }
  ... on Membership { id organizationId entityId entityType telegramUserId role joinedAt invitationStatus
    invitedByTelegramId invitedAt invitationNote rev status }`;

/** A simple copy of the workspace: the whole log is applied, and the highest revision wins. */
class Replica {
  /**
   * Records that are no longer active stay here with their revision, so an older event can't bring
   * them back.
   */
  readonly records = new Map<string, WorkspaceRecord>();
  private cursor: string | null = null;

  async catchUp(): Promise<void> {
    // Reads pages of at most 50 events until the cursor reaches the tip that came with the same
    // page; 120 new events take at least three requests. The cursor is kept between calls, so the
    // next catch-up reads only what is new.
    for (let tip = ''; this.cursor !== tip; ) {
      const { data, errors } = await ask(
        backend,
        { telegramUserId: world.userId },
        `query SyncOrganization($orgId: ID!, $cursor: String) {
          syncOrganization(orgId: $orgId, cursor: $cursor, limit: 50) {
            tipCursor nextCursor events { op entityType entityId cursor tsMs payload { ${payload} } }
          }
        }`,
        { orgId, cursor: this.cursor },
      );
      expect(errors).toEqual([]);
      const page = data!.syncOrganization as {
        tipCursor: string;
        nextCursor: string;
        events: OrgPatchEvent[];
      };
      for (const event of page.events) this.apply(event.payload);
      this.cursor = page.nextCursor;
      tip = page.tipCursor;
    }
  }

  apply(record: WorkspaceRecord): void {
    const known = this.records.get(record.id);
    // Revisions are strings and compare by code units. An event with the same or a lower revision
    // changes nothing, so applying one twice does no harm.
    if (!known || record.rev > known.rev) this.records.set(record.id, record);
  }

  active(): WorkspaceRecord[] {
    return [...this.records.values()].filter((record) => record.status === 'active');
  }
}

async function readRootHash(): Promise<string> {
  const query = `query IntegrityStart($orgId: ID!) { integrityStart(orgId: $orgId) { rootHash hashVersion } }`;
  const { data } = await ask(backend, { telegramUserId: world.userId }, query, { orgId });
  return (data!.integrityStart as { rootHash: string }).rootHash;
}

it('lets a copy follow the log through random changes, down to the last field', async () => {
  backend = await createBackend({ world, clock: () => world.nowMs });
  const workspace = backend.world.workspace(orgId)!;
  const replica = new Replica();
  // The fixed seed gives the same draws on each run, so a failing round can be repeated.
  const random = createRandom(42);
  // Catching up comes first, so round one compares the world before any change; the changes of the
  // last round are covered by the catch-up after the loop. The reading user is spared because the
  // replica and the hash are both fetched in their name.
  for (let round = 0; round < 12; round += 1) {
    await replica.catchUp();
    expect(rootHash(hashedEntities(replica.active()))).toBe(await readRootHash());
    await stirWorkspace(backend, orgId, { random, count: 25, spare: [world.userId] });
  }
  await replica.catchUp();
  // The replica's order comes from the log, so both lists are sorted by id before they are
  // compared.
  const byId = (one: WorkspaceRecord, other: WorkspaceRecord) => (one.id < other.id ? -1 : 1);
  expect(replica.active().sort(byId)).toEqual(workspace.activeRecords().sort(byId));

  const { organization } = workspace;
  // A membership belongs to the workspace or to a subgroup, depending on its entityId, so each
  // counter needs its own filter.
  const people = workspace.active('membership').filter((member) => member.entityId === orgId);
  expect(organization).toMatchObject({
    usersCount: people.length,
    chatsCount: workspace.active('group_chat').length,
    subgroupsCount: workspace.active('subgroup').length,
  });
  for (const subgroup of workspace.active('subgroup')) {
    const members = workspace.active('membership').filter((member) => member.entityId === subgroup.id);
    const chats = workspace.active('group_chat').filter((chat) => chat.subgroupId === subgroup.id);
    expect([subgroup.usersCount, subgroup.chatsCount]).toEqual([members.length, chats.length]);
  }
});

it('hashes by the published rules', () => {
  const subgroup = (id: string): WorkspaceRecord => ({
    __typename: 'Subgroup',
    id,
    organizationId: 'w',
    name: 'Ünï "x"\n',
    creatorTelegramId: '7',
    creationDate: '2026-01-01T00:00:00.000Z',
    chatsCount: 0,
    usersCount: 3,
    avatarType: null,
    avatarColor: null,
    avatarIcon: null,
    avatarImage: 'https://not.hashed/x.png',
    rev: 'R1',
    status: 'active',
  });
  const sha = (text: string) => createHash('sha256').update(text).digest('hex');
  // The expected text has its keys in alphabetical order and leaves out __typename and
  // avatarImage. The revision appears twice, within the payload and beside it. Quotes and line
  // breaks are escaped as in JSON, but letters such as Ü are not.
  const entity = (id: string) =>
    sha(
      `{"entityId":"${id}","entityType":"subgroup","payload":{"avatarColor":null,"avatarIcon":null,"avatarType":null,` +
        `"chatsCount":0,"creationDate":"2026-01-01T00:00:00.000Z","creatorTelegramId":"7","id":"${id}",` +
        `"name":"Ünï \\"x\\"\\n","organizationId":"w","rev":"R1","status":"active","usersCount":3},"rev":"R1"}`,
    );
  // Unlike the order of code units, the collation puts alpha before Zeta, and a colon before a digit.
  const order = ['12:9', '123:1', 'alpha', 'Zeta'];
  // Each entity gives one line of type, id and its own hash, parted by NUL characters; the root is
  // the hash of all lines together. The records are passed in reverse below, to show that the
  // order of the input doesn't matter.
  const lines = order.map((id) => `subgroup\0${id}\0${entity(id)}\n`).join('');
  expect(rootHash(hashedEntities([...order].reverse().map(subgroup)))).toBe(sha(lines));
  expect(rootHash([])).toBe(sha(''));
});
