import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';
import { readBuildDefines } from './scripts/build-values.mjs';
import { ordinaryUserPool } from './tests/ordinary-user.ts';

/** Newer versions of Node.js have a `localStorage` of their own, which would hide the simulated document's. */
const webStorageOff = '--no-experimental-webstorage';

// Three kinds of test: plain code in Node.js, the page's components in a simulated document,
// and the whole program in a real window (slow, one at a time).
export default defineConfig({
  plugins: [react()],
  define: readBuildDefines().mainDefines,
  test: {
    restoreMocks: true,
    setupFiles: ['tests/setup.ts'],
    silent: 'passed-only', // the program's console lines are of use only where a test fails
    testTimeout: 30_000, // ms; on a busy machine loading a test's modules alone can take seconds
    hookTimeout: 30_000,
    expect: { poll: { timeout: 30_000 } },
    onStackTrace: (_error, { file }) => !file.endsWith('sandbox/hand.ts'), // it is behind every click
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          environment: 'node',
          include: ['src/**/*.test.ts', 'sandbox/**/*.test.ts', 'scripts/*.test.ts'],
          exclude: ['src/frontend/**'],
        },
      },
      {
        extends: true,
        test: {
          name: 'page',
          environment: 'jsdom',
          execArgv: process.allowedNodeEnvironmentFlags.has(webStorageOff) ? [webStorageOff] : [],
          include: ['src/frontend/**/*.test.{ts,tsx}'],
        },
      },
      {
        extends: true,
        test: {
          name: 'program',
          environment: 'node',
          include: ['tests/**/*.test.ts'],
          fileParallelism: false,
          pool: ordinaryUserPool(),
          testTimeout: 180_000, // so long only where the machine is busy: tests wait for conditions
          hookTimeout: 180_000,
        },
      },
    ],
  },
});
