/*
 * Checks the browser search and its error text with an invented platform, environment and list of
 * installed files, so each system's rules can be tested on any other.
 */
import { expect, test } from 'vitest';
import { explainMissingBrowser, findBrowser } from './find-browser';

const find = (platform: NodeJS.Platform, env: Record<string, string>, installed: string[]) =>
  findBrowser({ platform, env, isExecutable: (path) => installed.includes(path) });

// Each row holds a name, the platform, its environment, the executable files and the expected
// path. In "Chromium before others" the order of names outweighs that of folders: /b/chromium wins
// although /a comes first on the PATH. The PATH ".:" splits into "." and an empty entry, neither
// absolute, so nothing is searched. In the last row a setting that leads nowhere gives null, even
// though another browser is there.
test.each<[string, NodeJS.Platform, Record<string, string>, string[], string | null]>([
  ['on the PATH', 'linux', { PATH: '/bin:/usr/bin' }, ['/usr/bin/chromium'], '/usr/bin/chromium'],
  ['Chromium before others', 'linux', { PATH: '/a:/b' }, ['/a/google-chrome', '/b/chromium'], '/b/chromium'],
  ['never in the working folder', 'linux', { PATH: '.:' }, ['chromium', './chromium'], null],
  ['off the PATH', 'linux', { PATH: '' }, ['/opt/google/chrome/chrome'], '/opt/google/chrome/chrome'],
  [
    'among the applications',
    'darwin',
    { HOME: '/Users/ada' },
    ['/Users/ada/Applications/Chromium.app/Contents/MacOS/Chromium'],
    '/Users/ada/Applications/Chromium.app/Contents/MacOS/Chromium',
  ],
  [
    'among the programs',
    'win32',
    { PROGRAMFILES: 'C:\\Program Files', 'PROGRAMFILES(X86)': 'C:\\Program Files (x86)' },
    ['C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe'],
    'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe',
  ],
  ['by its setting', 'linux', { ZULVO_BROWSER: '/x/y', PATH: '/bin' }, ['/x/y', '/bin/chromium'], '/x/y'],
  [
    'by a command in its setting',
    'linux',
    { ZULVO_BROWSER: 'brave', PATH: '/bin' },
    ['/bin/brave'],
    '/bin/brave',
  ],
  ['nothing but its setting', 'linux', { ZULVO_BROWSER: '/x/y', PATH: '/bin' }, ['/bin/chromium'], null],
])('the browser is found %s', (_name, platform, env, installed, expected) => {
  expect(find(platform, env, installed)).toBe(expected);
});

test('a user without a browser learns what to install', () => {
  expect(explainMissingBrowser({ platform: 'linux', env: {} })).toContain('apt install chromium');
  // With the setting present, the message names the faulty path instead of advising an
  // installation.
  expect(explainMissingBrowser({ platform: 'win32', env: { ZULVO_BROWSER: 'C:\\x.exe' } })).toContain(
    'C:\\x.exe',
  );
});
