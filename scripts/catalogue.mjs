// Saves a picture of every entry of the component catalogue: npm run catalogue -- FOLDER [ENTRY ...]
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { runnerImport } from 'vite';

const root = fileURLToPath(new URL('..', import.meta.url));
const [folder, ...wanted] = process.argv.slice(2);
if (!folder) {
  console.error('Usage: npm run catalogue -- FOLDER [ENTRY ...]');
  process.exit(2);
}
mkdirSync(folder, { recursive: true });

const { module } = await runnerImport(join(root, 'sandbox/catalogue/browse.ts'), { configFile: false });
const catalogue = await module.browseCatalogue({ root });
try {
  const page = await catalogue.open('');
  for (const { id, isWindow } of catalogue.entries) {
    if (wanted.length > 0 && !wanted.includes(id)) continue;
    await catalogue.pose(page, id);
    const path = join(folder, `${id}.png`);
    if (isWindow) await page.screenshot({ path });
    else await page.locator('main').screenshot({ path });
    console.log(path);
  }
} finally {
  await catalogue.close();
}
