import { createValueCodec } from '../../values';
import { afterPage } from './after-page';
import { keepFilesOut } from './drops';
import { fetchOwnSchemes } from './fetch';
import { filterKeys, type KeyOptions } from './keys';
import { catchNewWindows } from './links';
import { refuseBrowserMenu } from './menus';
import { type MessageOptions, openMessages } from './messages';
import { reportWindowState } from './window-state';

export interface PageScriptOptions extends MessageOptions, KeyOptions {
  /** Own schemes that the page may fetch from, each with the address under which the browser can do so. */
  fetchable: Array<{ scheme: string; alias: string }>;
}

/**
 * The script that a window's documents begin with, before their own. The functions of this folder travel in it as text,
 * so they use nothing from outside their own bodies but what they are given.
 */
export function buildPageScript(options: PageScriptOptions, bridgeScript: string): string {
  return selfContained(`
const options = ${JSON.stringify(options)};
const afterPage = ${afterPage};
const { shellPageEnd, signal } = (${openMessages})(options, ${createValueCodec});
((shellPageEnd) => {
${bridgeScript}
})(shellPageEnd);
(${fetchOwnSchemes})(options.fetchable);
(${catchNewWindows})(signal, afterPage);
(${filterKeys})(options, afterPage);
(${refuseBrowserMenu})(afterPage);
(${keepFilesOut})();
(${reportWindowState})(signal);`);
}

export function selfContained(script: string): string {
  // Some compilers wrap functions in a helper of this name, which does not travel with their text.
  return `(() => {
'use strict';
const __name = (value) => value;${script}
})();`;
}
