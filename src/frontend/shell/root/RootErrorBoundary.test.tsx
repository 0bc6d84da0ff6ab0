/*
 * Renders a component that throws inside the boundary, once for each of two channels, and checks
 * both the text on the page and the single record that was logged.
 */
import { cleanup, render, screen } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { buildValues } from '../../../shared/build-values';
import type { LogRecord } from '../../../shared/log-record';

function Broken(): never {
  throw new TypeError('no such chat');
}

beforeEach(() => {
  cleanup();
  // Without this, the second case would get the modules already evaluated with the first case's
  // channel.
  vi.resetModules();
});

it.each([
  ['prod', 'Zulvo ran into a problem'],
  ['beta', 'Something went wrong.'],
])('logs what breaks a page of the channel %s, and says "%s"', async (releaseChannel, text) => {
  const logged: LogRecord[] = [];
  vi.stubGlobal('observability', {
    log: async ({ line }: { line: string }) => logged.push(JSON.parse(line)) > 0,
  });
  // Unlike vi.mock, this call is not hoisted and affects later imports, so the boundary is
  // imported after it.
  vi.doMock('../../../shared/build-values', () => ({ buildValues: { ...buildValues, releaseChannel } }));
  const { RootErrorBoundary } = await import('./RootErrorBoundary');

  render(
    <RootErrorBoundary>
      <Broken />
    </RootErrorBoundary>,
  );
  expect(screen.getByText(text)).toBeTruthy();
  expect(logged).toMatchObject([
    {
      level: 'error',
      message: 'renderer.error_boundary',
      details: [
        { name: 'TypeError', message: 'no such chat', componentStack: expect.stringContaining('Broken') },
      ],
    },
  ]);
});
