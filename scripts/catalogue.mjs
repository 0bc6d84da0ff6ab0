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

/** What has to come to rest before a picture is taken. */
const settled = () =>
  Promise.all(
    document
      .getAnimations()
      .filter((animation) => animation.effect?.getTiming().iterations !== Infinity)
      .map((animation) => animation.finished.catch(() => {})),
  );

const { module } = await runnerImport(join(root, 'sandbox/catalogue/browse.ts'), { configFile: false });
const catalogue = await module.browseCatalogue({ root });
try {
  for (const { id, isWindow, press, hover } of catalogue.entries) {
    if (wanted.length > 0 && !wanted.includes(id)) continue;
    const page = await catalogue.open(id);
    for (const name of press) {
      const named = page.getByLabel(name, { exact: true }).or(page.getByText(name, { exact: true }));
      await named.last().click();
    }
    if (hover) {
      await page.getByLabel(hover, { exact: true }).hover();
      await page.getByRole('tooltip').waitFor();
    }
    await page.evaluate(settled);
    const path = join(folder, `${id}.png`);
    if (isWindow) await page.screenshot({ path });
    else await page.locator('main').screenshot({ path });
    await page.close();
    console.log(path);
  }
} finally {
  await catalogue.close();
}
