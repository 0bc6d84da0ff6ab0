import type { ShellSession } from '../../platform/shell';
import { buildValues } from '../../shared/build-values';
import { type ReleaseChannelConfig, resolveReleaseChannelConfig } from '../../shared/release-channel';
import { localFileScheme } from '../files';

/** The outside addresses that the page itself talks to. */
export interface PageServices {
  channel: Pick<ReleaseChannelConfig, 'region' | 'authInitUrl' | 'authCheckUrl'>;
  crashReportDsn: string;
  mapTileUrl: string;
}

/** The policy for the page: its own files, local files, and the few services that it uses by itself. */
export function buildContentSecurityPolicy(
  { channel, crashReportDsn, mapTileUrl }: PageServices = ownServices(),
): string {
  const localFiles = `${localFileScheme}:`;
  const contentSecurityOrigins = originsOf([
    `https://cognito-idp.${channel.region}.amazonaws.com`,
    channel.authInitUrl,
    channel.authCheckUrl,
    crashReportDsn,
  ]);
  const directives: Array<[name: string, ...sources: string[]]> = [
    ['default-src', "'self'"],
    ['script-src', "'self'"],
    ['style-src', "'self'", "'unsafe-inline'"],
    ['img-src', "'self'", localFiles, 'data:', 'blob:', ...originsOf([mapTileUrl])],
    ['font-src', "'self'", 'data:'],
    ['media-src', "'self'", localFiles, 'data:', 'blob:'],
    ['connect-src', "'self'", localFiles, ...contentSecurityOrigins],
    ['object-src', "'none'"],
    ['base-uri', "'self'"],
    ['form-action', "'self'"],
    ['frame-ancestors', "'none'"],
    ['worker-src', "'self'", 'blob:'],
  ];
  return directives.map((directive) => directive.join(' ')).join('; ');
}

function ownServices(): PageServices {
  const { crashReportDsn, mapTileUrl } = buildValues;
  return { channel: resolveReleaseChannelConfig(), crashReportDsn, mapTileUrl };
}

/** The HTTPS origins of the addresses, each once; an address that is missing or not HTTPS has none. */
function originsOf(addresses: string[]): string[] {
  const origins = addresses
    .filter((address) => URL.canParse(address))
    .map((address) => new URL(address))
    .filter(({ protocol }) => protocol === 'https:')
    .map(({ origin }) => origin);
  return [...new Set(origins)];
}

/** Puts the policy on every response that a page comes with, in place of any other. */
export function installContentSecurityPolicy(
  session: Pick<ShellSession, 'rewriteResponseHeaders'>,
  policy = buildContentSecurityPolicy(),
): void {
  session.rewriteResponseHeaders((headers) => ({
    ...Object.fromEntries(
      Object.entries(headers).filter(([name]) => name.toLowerCase() !== 'content-security-policy'),
    ),
    'Content-Security-Policy': [policy],
  }));
}
