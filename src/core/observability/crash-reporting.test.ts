/*
 * Runs the crash reporter against a local HTTP server that plays two parts: the service that
 * receives the reports, and an unrelated server that must not see tracing headers. The bodies of
 * all requests are gathered in one string, in which the test looks for the scrubbed texts and for
 * leaked private data.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, it, vi } from 'vitest';
import { buildCrashReportOptions } from '../../shared/crash-report-options';
import { silentCrashReporter, startCrashReporting } from '.';

let server: Server | undefined;
afterEach(() => {
  // Connections that are kept alive would otherwise hold the server open after the test.
  server?.closeAllConnections();
  server?.close();
});

const options = (dsn: string) =>
  buildCrashReportOptions({ channel: 'prod', isPackaged: true, dsn, release: '1.0.2+abcdef0' });

it('tells nobody without an address', async () => {
  expect(await startCrashReporting(options(''))).toBe(silentCrashReporter);
});

it('sends reports without private data, and tells other servers nothing of them', async () => {
  let received = '';
  let headersToOthers: string[] | undefined;
  server = createServer((request, response) => {
    if (request.url === '/favicon.ico') headersToOthers = Object.keys(request.headers);
    request.on('data', (chunk) => {
      received += chunk;
    });
    request.on('end', () => response.end('{}'));
  });
  // Port 0 lets the system choose a free port, so the address for the reports can be built only
  // after the server listens.
  await new Promise<void>((resolve) => server?.listen(0, '127.0.0.1', resolve));
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  const reporter = await startCrashReporting(options(`http://public@${host}/1`));
  // Private data goes in by three ways: the text of a breadcrumb, the message of an error and the
  // extra fields of a message.
  reporter.addBreadcrumb({ category: 'health', level: 'info', message: 'call +49 30 9876543' });
  reporter.captureException(new Error('refused for grace@example.org'), { area: 'test' });
  reporter.captureMessage('Renderer private memory pressure', { extra: { phone: '+49 30 9876543' } });
  // Each report travels by itself, so either may come first.
  await vi.waitFor(() => {
    expect(received).toContain('Renderer private memory pressure');
    expect(received).toContain('refused for [REDACTED]');
  });
  expect(received).not.toMatch(/9876543|grace/);
  expect(reporter.lastEventId()).toMatch(/^[0-9a-f]{32}$/);

  await (await fetch(`http://${host}/favicon.ico`)).text();
  // If the request never arrived, the optional chain yields undefined, which does not equal an
  // empty list, so the test cannot pass by accident.
  expect(headersToOthers?.filter((name) => /sentry|baggage|trace/.test(name))).toEqual([]);
});
