/*
 * Checks how build values become the page's configuration. That happens once, while the module
 * loads, so a case has to mock the values first and then import the module afresh.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { buildValues } from '../../../shared/build-values';

const { prod, beta } = buildValues.channels;

/** Reloads the page's configuration as if it had been built with these values. */
async function loadConfig(values: object) {
  // Unlike `vi.mock`, `doMock` is not hoisted, so it can use `values`, but it affects only later
  // imports.
  vi.doMock('../../../shared/build-values', () => ({ buildValues: { ...buildValues, ...values } }));
  return import('.');
}

beforeEach(() => vi.resetModules());

it('resolves the record of the build’s channel and names the build by its commit', async () => {
  const commit = '0123456789abcdef0123456789abcdef01234567';
  const config = await loadConfig({ releaseChannel: 'prod', commit });
  expect(config.pageConfig).toEqual(prod);
  expect(config.isProductionChannel).toBe(true);
  expect(config.rendererBuildId).toBe('0123456789ab');
  // Without this second reset, the import would return the module already evaluated for prod.
  vi.resetModules();
  expect((await loadConfig({ releaseChannel: 'beta' })).pageConfig).toEqual(beta);
});

it.each([
  [{ VITE_LOCAL_GRAPHQL_URL: 'http://localhost:1/graphql' }],
  [{ VITE_TELEGRAM_AUTH_BOT_USERNAME: 'other_bot' }],
])('ends the script of a production page built with %j', async (overrides) => {
  // The conflict throws during module evaluation, so the import itself rejects.
  await expect(loadConfig({ releaseChannel: 'prod', overrides })).rejects.toThrow(
    'Production configuration conflicts',
  );
});
