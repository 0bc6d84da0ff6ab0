import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import Database from 'better-sqlite3';
import type { SandboxApp } from '../sandbox/launch';
import type { Outside } from '../sandbox/outside';
import { cpuMs, waitForRest } from './processor-time';
import { loadSandbox } from './real-window';
import { type BenchResult, limited, median } from './result';

const orgId = 'workspace-1';
const RENAMES = 7;
/** By then a rename has reached everybody, and every open list has been reloaded. */
const SETTLED_MS = 2_500;
const POLL_MS = 200;

/** The processor time that one change by a colleague takes. */
export async function run(): Promise<BenchResult[]> {
  if (!existsSync('/proc/self/stat')) return []; // only Linux provides these figures about other processes
  const [smallMs, largeMs] = await Promise.all([
    measure({ members: 40, entries: 100 }),
    measure({ members: 20_000, entries: 20_000 }),
  ]);
  return [
    limited(
      'A colleague’s rename in a workspace of 20,000 members and as many activity entries, to one of 40 and 100',
      largeMs / smallMs,
      'x',
      1.5,
      smallMs,
    ),
  ];
}

async function measure({ members, entries }: { members: number; entries: number }): Promise<number> {
  const { createOutside, launchApp } = await loadSandbox();
  const world = await createOutside({ world: { workspaceSizes: [members] } });
  let app = await launchApp({ world });
  try {
    await app.signIn();
    // A feed that was never fetched would be loaded from scratch, without the old entries.
    while (!(await app.invoke('org:activityCache', { orgId, limit: 0 })).cursor) await delay(POLL_MS);
    await app.quit();
    fillFeed(app.profile, world, entries);
    app = await launchApp({ world, profile: app.profile });
    await app.signIn();
    await waitForRest(app.processId);
    return await renameMs(app);
  } finally {
    await app.quit();
    await world.close();
  }
}

/** The processor time of one rename, without what the idle program uses in the same time. */
async function renameMs({ processId, backend }: SandboxApp): Promise<number> {
  const workspace = backend.world.workspace(orgId)!;
  const subgroupId = workspace.active('subgroup')[0]!.id;
  const colleague = workspace
    .active('membership')
    .find(({ role, entityType }) => role === 'admin' && entityType === 'organization')!.telegramUserId;
  const usedMs = async (change?: () => Promise<unknown>) => {
    const before = cpuMs(processId);
    await change?.();
    await delay(SETTLED_MS);
    return cpuMs(processId) - before;
  };
  const times: number[] = [];
  for (let round = 0; round < RENAMES; round++) {
    const idleMs = await usedMs();
    const input = { organizationId: orgId, subgroupId, name: `Team ${round}` };
    times.push((await usedMs(() => backend.act(colleague, 'updateSubgroup', { input }))) - idleMs);
  }
  return median(times);
}

/** Gives the feed the entries of the last weeks, which a program in use has gathered. */
function fillFeed(profile: string, { world }: Outside, count: number): void {
  const db = new Database(join(profile, 'zulvo.sqlite'));
  const insert = db.prepare(
    `INSERT OR IGNORE INTO workspace_activity_cache
       (viewer_id, org_id, event_id, position, ts_ms, audience, contact_id, entry_json)
     VALUES (?, ?, ?, ?, ?, 'workspace', NULL, ?)`,
  );
  db.transaction(() => {
    for (let index = 0; index < count; index++) {
      const id = `old-${index}`;
      const tsMs = Date.now() - (index + 1) * 60_000;
      const payload = { category: 'subgroup', action: 'updated', actorId: '1', targetId: 'subgroup#1' };
      const entry = { id, cursor: id, position: '0', tsMs, audience: 'workspace', contactId: null, payload };
      insert.run(world.userId, orgId, id, '0', tsMs, JSON.stringify(entry));
    }
  })();
  db.close();
}
