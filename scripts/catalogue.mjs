// Saves a picture of every component and of every screen: npm run catalogue -- FOLDER [ENTRY or TOUR ...]
// Fails when a screen has a serious accessibility violation, or when the program has an error on the way.
import { mkdirSync, readdirSync } from 'node:fs';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { runnerImport } from 'vite';
import { prepare, run } from './prepare.mjs';

const TOUR_SUFFIX = '.tour.ts';
/** Each tour runs a program and its browser. */
const TOURS_AT_ONCE = Math.ceil(availableParallelism() / 2);

const root = fileURLToPath(new URL('..', import.meta.url));
const [folder, ...wanted] = process.argv.slice(2);
if (!folder) {
  console.error('Usage: npm run catalogue -- FOLDER [ENTRY or TOUR ...]');
  process.exit(2);
}
mkdirSync(folder, { recursive: true });
prepare({ forTests: true });

const load = async (path) => (await runnerImport(join(root, 'sandbox', path), { configFile: false })).module;
const isWanted = (id) => wanted.length === 0 || wanted.includes(id);
const tours = readdirSync(join(root, 'sandbox/tours'))
  .filter((name) => name.endsWith(TOUR_SUFFIX))
  .map((name) => name.slice(0, -TOUR_SUFFIX.length));

async function saveComponents() {
  const catalogue = await (await load('catalogue/browse.ts')).browseCatalogue({ root });
  try {
    const page = await catalogue.open('');
    for (const { id, isWindow } of catalogue.entries.filter(({ id }) => isWanted(id))) {
      await catalogue.pose(page, id);
      const path = join(folder, `${id}.png`);
      if (isWindow) await page.screenshot({ path });
      else await page.locator('main').screenshot({ path });
      console.log(path);
    }
  } finally {
    await catalogue.close();
  }
}

/** Walks several tours side by side; each tells its faults as soon as it ends. */
async function saveScreens(ids) {
  run('node', ['scripts/build.mjs']);
  const sandbox = await import('../dist/sandbox/launch.js');
  const { takeTour } = await load('tours/tour.ts');
  const left = [...ids];
  const walk = async () => {
    for (let id = left.shift(); id; id = left.shift()) {
      const { tour } = await load(`tours/${id}${TOUR_SUFFIX}`);
      const complaints = await takeTour(sandbox, id, tour, folder);
      console.log(join(folder, `${id}-*.png`));
      for (const complaint of complaints) console.error(complaint);
      if (complaints.length > 0) process.exitCode = 1;
    }
  };
  await Promise.all(Array.from({ length: TOURS_AT_ONCE }, walk));
}

if (tours.some(isWanted)) await saveScreens(tours.filter(isWanted));
if (wanted.length === 0 || wanted.some((id) => !tours.includes(id))) await saveComponents();
