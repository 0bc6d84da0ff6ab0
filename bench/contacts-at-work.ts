/** What the contacts cost the program while colleagues make changes and messages arrive. */
import { existsSync } from 'node:fs';
import { setTimeout as delay } from 'node:timers/promises';
import type { SandboxApp } from '../sandbox/launch';
import type { TelegramGroup } from '../sandbox/world';
import { cpuMs, waitForRest } from './processor-time';
import { loadSandbox } from './real-window';
import { type BenchResult, limited, median } from './result';

/**
 * Both the renaming colleague and the renamed subgroup are looked up in this workspace.
 */
const organizationId = 'workspace-1';
const FEW_CONTACTS = 200;
const MANY_CONTACTS = 20_000;
/** The rest of a directory is private to others. */
const VISIBLE_SHARE = 0.8;
const RENAMES = 5;
/**
 * Processor time is read only after this wait, so what a rename sets off later, up to three
 * seconds, still counts towards it.
 */
const SETTLED_MS = 3_000;
const MESSAGES_PER_SECOND = 20;
const MESSAGES_MS = 20_000;

export async function run(): Promise<BenchResult[]> {
  if (!existsSync('/proc/self/stat')) return []; // only Linux provides these figures about other processes
  // One after the other, so that the two programs do not compete for the processor.
  const few = await measure(FEW_CONTACTS);
  const many = await measure(MANY_CONTACTS);
  return [
    limited(
      'A renamed subgroup with 20,000 contacts, to one with 200',
      many.renameMs / few.renameMs,
      'x',
      2,
      few.renameMs,
    ),
    limited(
      '20 messages a second with the Contacts tab open, to another tab',
      many.messagesMs.contacts / many.messagesMs.overview,
      'x',
      1.3,
      many.messagesMs.overview,
    ),
  ];
}

/**
 * Asks for more contacts than should be visible: 200 / 0.8 makes 250, and 20,000 / 0.8 makes
 * 25,000.
 */
async function measure(contacts: number) {
  const { createOutside, launchApp } = await loadSandbox();
  const world = await createOutside({
    world: { workspaceSizes: [12], chats: 5_000 },
    contactCount: Math.ceil(contacts / VISIBLE_SHARE),
  });
  const app = await launchApp({ world });
  const openTab = (name: string) => app.page.getByRole('tab', { name }).click();
  try {
    await app.signIn();
    const groups = world.world.chats.filter(({ kind }) => kind !== 'channel');
    await app.page.getByRole('button', { name: /Organization dashboard/ }).click();
    await openTab('Contacts');
    await app.page.locator('tbody button').first().waitFor({ timeout: 180_000 });
    // The work of signing in and of the first load must be over, or it would be counted as part of
    // the first rename.
    await waitForRest(app.processId);
    const renameMs = await costOfRename(app);
    // The Contacts tab is still open here and during the first stream of messages. Switching to
    // Overview any earlier would leave nothing to compare.
    const contactsMs = await costOfMessages(app, groups);
    await openTab('Overview');
    const messagesMs = { contacts: contactsMs, overview: await costOfMessages(app, groups) };
    return { renameMs, messagesMs };
  } finally {
    await app.quit();
    await world.close();
  }
}

/**
 * Throws if the workspace has no active admin of the whole organization.
 */
const colleagueOf = ({ backend }: SandboxApp) =>
  backend.world
    .workspace(organizationId)!
    .active('membership')
    .find(({ role, entityType }) => role === 'admin' && entityType === 'organization')!.telegramUserId;

async function costOfRename(app: SandboxApp): Promise<number> {
  const subgroupId = app.backend.world.workspace(organizationId)!.active('subgroup')[0]!.id;
  const times: number[] = [];
  for (let round = 0; round < RENAMES; round++) {
    const before = cpuMs(app.processId);
    // The name differs from round to round, so that no round repeats the one before.
    const input = { organizationId, subgroupId, name: `Team ${round}` };
    await app.backend.act(colleagueOf(app), 'updateSubgroup', { input });
    await delay(SETTLED_MS);
    times.push(cpuMs(app.processId) - before);
  }
  return median(times);
}

async function costOfMessages({ processId, telegram }: SandboxApp, groups: TelegramGroup[]): Promise<number> {
  const before = cpuMs(processId);
  // Counts messages, not time: 20 seconds at 20 a second make 400, so both tabs get the same
  // number even if sending is slow.
  for (let sent = 0; sent < (MESSAGES_MS / 1_000) * MESSAGES_PER_SECOND; sent++) {
    // Steps of 37 spread the messages over the list: 0, 37, 74 and so on, wrapping at its end. An
    // empty list would throw here.
    const { id, creatorId } = groups[(sent * 37) % groups.length]!;
    telegram.as(creatorId).send(id, 'A message');
    await delay(1_000 / MESSAGES_PER_SECOND);
  }
  return cpuMs(processId) - before;
}
