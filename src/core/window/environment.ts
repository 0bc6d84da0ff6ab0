import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { ShellApp } from '../../platform/shell';
import { parseAddress } from '../../shared/web-address';

const pageName = 'main_window';

/** What every window of the program is made of. */
export interface WindowEnvironment {
  /** The script that runs before the page's own. */
  bridgeScript: string;
  /** The HTML file of the page; it is the only one that a window may show. */
  pagePath: string;
  icon: string;
}

/** @param programFolder the folder of the running main program; the page is built beside it */
export function resolveWindowEnvironment(
  app: Pick<ShellApp, 'isPackaged' | 'getPath'>,
  programFolder: string,
): WindowEnvironment {
  return {
    bridgeScript: join(programFolder, 'bridge.js'),
    pagePath: rendererIndexPath(programFolder),
    icon: appIconPath(app),
  };
}

function rendererIndexPath(programFolder: string): string {
  return resolve(programFolder, '..', 'renderer', pageName, 'index.html');
}

function appIconPath(app: Pick<ShellApp, 'isPackaged' | 'getPath'>): string {
  return join(app.isPackaged ? app.getPath('resources') : resolve('resources'), 'app-icon.ico');
}

/** True for the program's own page, the only one that may be shown, use the channels and get permissions. */
export function isTrustedAppUrl(url: string, { pagePath }: Pick<WindowEnvironment, 'pagePath'>): boolean {
  const own = pathToFileURL(pagePath);
  const parsed = parseAddress(url);
  // the host too: a file address may name another machine
  return parsed?.protocol === 'file:' && parsed.host === own.host && parsed.pathname === own.pathname;
}

/** True for an address that may be handed to the system's handler. */
export function isExternalUrl(url: string): boolean {
  return ['https:', 'mailto:'].includes(parseAddress(url)?.protocol ?? '');
}
