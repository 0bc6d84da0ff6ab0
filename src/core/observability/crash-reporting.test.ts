import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, it, vi } from 'vitest';
import { buildCrashReportOptions } from '../../shared/redaction';
import { silentCrashReporter, startCrashReporting } from '.';

let server: Server | undefined;
afterEach(() => {
  server?.closeAllConnections();
  server?.close();
});

const options = (dsn: string) =>
  buildCrashReportOptions({ channel: 'prod', isPackaged: true, dsn, release: '1.0.2+abcdef0' });

it('tells nobody without an address', async () => {
  expect(await startCrashReporting(options(''))).toBe(silentCrashReporter);
});

it('sends reports without private data', async () => {
  let received = '';
  server = createServer((request, response) => {
    request.on('data', (chunk) => {
      received += chunk;
    });
    request.on('end', () => response.end('{}'));
  });
  await new Promise<void>((resolve) => server?.listen(0, '127.0.0.1', resolve));
  const reporter = await startCrashReporting(
    options(`http://public@127.0.0.1:${(server.address() as AddressInfo).port}/1`),
  );
  reporter.addBreadcrumb({ category: 'health', level: 'info', message: 'call +49 30 9876543' });
  reporter.captureException(new Error('refused for grace@example.org'), { area: 'test' });
  reporter.captureMessage('Renderer private memory pressure', { extra: { phone: '+49 30 9876543' } });
  await vi.waitFor(() => expect(received).toContain('Renderer private memory pressure'), 5_000);
  expect(received).toContain('refused for [REDACTED]');
  expect(received).not.toMatch(/9876543|grace/);
  expect(reporter.lastEventId()).toMatch(/^[0-9a-f]{32}$/);
});
