// Builds the program into dist/: the main process, the bridge, the page, and the sandbox.
import { cpSync, mkdirSync, rmSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { build as bundle } from 'esbuild';
import { build as buildPage } from 'vite';
import { readBuildDefines } from './build-values.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const { mainDefines, pageDefines } = readBuildDefines();

const shared = { absWorkingDir: root, bundle: true, sourcemap: true, logLevel: 'warning' };
const node = { ...shared, platform: 'node', target: 'node20', format: 'esm', packages: 'external' };
const browser = { ...shared, platform: 'browser', target: 'chrome120', format: 'iife', define: pageDefines };

/** In the sandbox the build's values point to its own backend, and are known only once that has started. */
const sandboxDefines = {
  __ZULVO_BUILD__: 'globalThis.__ZULVO_BUILD__',
  __ZULVO_SECRETS__: 'globalThis.__ZULVO_SECRETS__',
};

const dist = (path) => `${root}/dist/${path}`;
for (const folder of ['main', 'sandbox', 'resources']) rmSync(dist(folder), { recursive: true, force: true });
mkdirSync(dist('resources'), { recursive: true });
cpSync(`${root}/src/services/sqlite/schema.sql`, dist('resources/schema.sql'));
cpSync(`${root}/src/domains/contacts/persistence/contacts-schema.sql`, dist('resources/contacts-schema.sql'));
cpSync(`${root}/resources/app-icon.ico`, dist('resources/app-icon.ico'));
await Promise.all([
  bundle({
    ...node,
    entryPoints: { launcher: 'src/launcher.ts' },
    outdir: 'dist/main',
    define: mainDefines,
    // loaded at run time from the launcher's own folder, so that it can report one that is damaged
    external: ['./main.js'],
  }),
  bundle({
    ...node,
    entryPoints: { main: 'src/main.ts' },
    outdir: 'dist/main',
    splitting: true,
    define: mainDefines,
  }),
  bundle({ ...browser, entryPoints: { bridge: 'src/core/bridge/index.ts' }, outdir: 'dist/main' }),
  bundle({
    ...node,
    entryPoints: { launch: 'sandbox/launch.ts', main: 'sandbox/main.ts', start: 'sandbox/start.ts' },
    outdir: 'dist/sandbox',
    splitting: true,
    define: sandboxDefines,
  }),
  bundle({ ...browser, entryPoints: { bridge: 'sandbox/bridge.ts' }, outdir: 'dist/sandbox' }),
  buildPage({ configFile: `${root}/vite.config.ts`, logLevel: 'warn' }),
]);
