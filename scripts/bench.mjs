// Runs every measurement of bench/ one after another, each in a process of its own, and fails when a limit is broken.
// `npm run bench -- mirror` runs one.
import { spawnSync } from 'node:child_process';
import { readdirSync, readFileSync, rmSync } from 'node:fs';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { build } from 'esbuild';
import { readBuildDefines } from './build-values.mjs';
import { prepare, run as runTool } from './prepare.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
/**
 * These modules in bench/ are no measurements of their own, so they are skipped even when named on
 * the command line.
 */
const helpers = new Set(['result', 'made-account', 'processor-time', 'real-window']);
const chosen = process.argv.slice(2);

// The script is its own child process: with BENCH_MODULE set it runs that one bundled measurement
// and exits inside this block, so the build and the loop below belong to the parent alone.
if (process.env.BENCH_MODULE) {
  const { run } = await import(process.env.BENCH_MODULE);
  const results = await run();
  for (const { name, value, unit, baseline, limit, ok } of results) {
    const beside = baseline === undefined ? '' : ` of ${baseline.toFixed(2)} ms`;
    const allowed = limit === undefined ? '' : `, at most ${limit}`;
    console.log(`${ok ? 'ok  ' : 'SLOW'} ${name}: ${value.toFixed(2)} ${unit}${beside}${allowed}`);
  }
  // The exit code is all the parent learns; the figures reach the terminal directly through the
  // inherited output.
  process.exit(results.every(({ ok }) => ok) ? 0 : 1);
}

const names = readdirSync(`${root}/bench`)
  .filter((file) => file.endsWith('.ts'))
  .map((file) => file.replace(/\.ts$/, ''))
  .filter((name) => !helpers.has(name) && (chosen.length === 0 || chosen.includes(name)));
/** Lets code that loads files from its own folder find them after it is bundled. */
const keepPlaces = {
  name: 'keep-places',
  setup(build) {
    build.onLoad({ filter: /\/(src|sandbox)\/.*\.ts$/ }, ({ path }) => {
      const source = readFileSync(path, 'utf8');
      // Returning undefined leaves the file to esbuild's usual loading.
      if (!source.includes('import.meta.url')) return undefined;
      // Once bundled, import.meta.url would name the file in dist/bench, so the source file's own
      // URL is written in as a string literal.
      const place = JSON.stringify(pathToFileURL(path).href);
      return { contents: source.replaceAll('import.meta.url', place), loader: 'ts' };
    });
  },
};
prepare({ forTests: true });
runTool('node', ['scripts/build.mjs']);
const out = `${root}/dist/bench`;
rmSync(out, { recursive: true, force: true });
await build({
  absWorkingDir: root,
  entryPoints: names.map((name) => `bench/${name}.ts`),
  outdir: out,
  bundle: true,
  platform: 'node',
  target: 'node20',
  format: 'esm',
  packages: 'external',
  plugins: [keepPlaces],
  define: readBuildDefines().mainDefines,
  logLevel: 'warning',
});
let failures = 0;
for (const name of names) {
  console.log(`\n${name}`);
  const env = { ...process.env, BENCH_MODULE: pathToFileURL(`${out}/${name}.js`).href };
  const { status } = spawnSync(process.execPath, ['--expose-gc', fileURLToPath(import.meta.url)], {
    env,
    stdio: 'inherit',
  });
  // A child killed by a signal has the status null, which counts as a failure too.
  if (status !== 0) failures++;
}
process.exit(failures === 0 ? 0 : 1);
