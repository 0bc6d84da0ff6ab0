/*
 * Checks the window code in layers: first the URL tests, permission rules, content policy and
 * menus as plain functions, then whole windows opened in a scripted shell. The window tests go
 * through `openMainWindows`, which builds a new shell and records spans and log calls, and then
 * play the page's part by navigating, opening links, pressing keys and finishing or failing loads.
 * The shell is kept in a variable of the suite so that it can be disposed of after each test.
 */
import { pathToFileURL } from 'node:url';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { createScriptedShell, type ScriptedShell, type ScriptedShellOptions } from '../../platform/scripted';
import type { ShellPermissionRequest } from '../../platform/shell';
import { silentCrashReporter } from '../observability';
import {
  buildContentSecurityPolicy,
  installContentSecurityPolicy,
  isExternalUrl,
  isTrustedAppUrl,
  MainWindows,
} from '.';
import { isDeveloperShortcut } from './main-windows';
import { buildApplicationMenu, buildEditMenu } from './menus';
import { createPermissionRules } from './permissions';

const environment = {
  bridgeScript: '/app/main/bridge.js',
  pagePath: '/app/renderer/main_window/index.html',
  icon: '/app/icon.ico',
};
/**
 * Built from the path in the same way on every system, so the expected URL also holds where paths
 * have drive letters or need escaping.
 */
const ownPage = pathToFileURL(environment.pagePath).href;

it('trusts the own page only', () => {
  // Query and fragment do not count towards the page's identity, since the page may change both
  // while it stays the same file.
  expect(isTrustedAppUrl(`${ownPage}?a=1#/chats`, environment)).toBe(true);
  // Each entry fails for its own reason: another path, a file URL with a host, another scheme, and
  // a string that is no URL.
  for (const url of [
    'file:///app/renderer/other.html',
    'file://server/app/renderer/main_window/index.html',
    'https://host/app/renderer/main_window/index.html',
    'nonsense',
  ]) {
    expect(isTrustedAppUrl(url, environment)).toBe(false);
  }
});

describe('permissions', () => {
  const rules = createPermissionRules({
    // An exact comparison replaces the real URL test, so a failure here points at the permission
    // rules themselves.
    isTrustedRendererUrl: (url) => url === ownPage,
    isAllowedExternalUrl: isExternalUrl,
  });

  // The first element is the expected answer, the second what differs from a plain request of the
  // own page. The empty `mediaTypes` row matters because `every` is true for an empty list, and
  // `toString` is a name that each plain object inherits.
  it.each<[boolean, Partial<ShellPermissionRequest>]>([
    [true, { permission: 'media', mediaTypes: ['audio'] }],
    [false, { permission: 'media', mediaTypes: ['audio', 'video'] }],
    [false, { permission: 'media', mediaTypes: [] }],
    [false, { permission: 'media' }],
    [true, { permission: 'geolocation' }],
    [true, { permission: 'openExternal', externalUrl: 'mailto:a@b.c' }],
    [false, { permission: 'openExternal', externalUrl: 'http://a.b' }],
    [false, { permission: 'openExternal' }],
    [false, { permission: 'notifications' }],
    [false, { permission: 'toString' }],
    [false, { permission: 'fullscreen', url: 'https://a.b' }],
    [false, { permission: 'fullscreen', url: undefined }],
  ])('answers %s to the request %j', (answer, request) => {
    // The row is spread last so that it can override the defaults, also with an explicit `url:
    // undefined`.
    expect(rules.request({ permission: '', url: ownPage, ...request })).toBe(answer);
  });

  it('answers silent checks', () => {
    // The check gets a single `mediaType`, so video has to be refused on its own here, whereas a
    // request lists its types.
    expect(rules.check({ permission: 'media', url: ownPage, mediaType: 'video' })).toBe(false);
    expect(rules.check({ permission: 'media', url: ownPage, mediaType: 'audio' })).toBe(true);
    expect(rules.check({ permission: 'fullscreen', url: 'https://a.b' })).toBe(false);
    expect(rules.device()).toBe(false);
  });
});

describe('the content policy', () => {
  it('names the services of the page, each once and only over HTTPS', () => {
    // The two sign-in URLs share an origin, the crash report address uses plain HTTP, and the tile
    // address is a template with placeholders. The policy should therefore name the sign-in origin
    // once, leave the crash host out, and reduce the tile address to its origin.
    const policy = buildContentSecurityPolicy({
      channel: {
        region: 'eu-west-1',
        authInitUrl: 'https://sign.example/start?x=1',
        authCheckUrl: 'https://sign.example/check',
      },
      crashReportDsn: 'http://key@crash.example/1',
      mapTileUrl: 'https://tiles.example/{z}/{x}/{y}.png',
    });
    // Compares the whole list including its order, so a directive that is added, dropped or moved
    // shows up here.
    expect(policy.split('; ')).toEqual([
      "default-src 'self'",
      "script-src 'self'",
      "style-src 'self' 'unsafe-inline'",
      "img-src 'self' local-file: data: blob: https://tiles.example",
      "font-src 'self' data:",
      "media-src 'self' local-file: data: blob:",
      "connect-src 'self' local-file: https://cognito-idp.eu-west-1.amazonaws.com https://sign.example",
      "object-src 'none'",
      "base-uri 'self'",
      "form-action 'self'",
      "frame-ancestors 'none'",
      "worker-src 'self' blob:",
    ]);
  });

  it('replaces the policy that a response brings along', () => {
    let rewritten = {};
    installContentSecurityPolicy(
      {
        // Runs the rewrite at once on a sample response. The header it brings along is in lower
        // case, since header names are case-insensitive and the old policy must go whatever its
        // spelling.
        rewriteResponseHeaders(rewrite) {
          rewritten = rewrite({ 'content-security-policy': ['default-src *'], etag: ['1'] });
        },
      },
      'ours',
    );
    expect(rewritten).toEqual({ etag: ['1'], 'Content-Security-Policy': ['ours'] });
  });
});

describe('menus', () => {
  // Reduces a menu to one string per entry: the role, else the label, else a dash for a separator.
  const labels = (menu: ReturnType<typeof buildEditMenu>) =>
    menu.map((item) => ('role' in item ? item.role : 'label' in item ? item.label : '-'));

  it('offers up to five corrections before the editing items', () => {
    const actions = { replaceMisspelling: vi.fn(), addToDictionary: vi.fn() };
    const context = {
      misspelledWord: 'helo',
      suggestions: ['hello', 'help', 'held', 'hero', 'halo', 'heel'],
    };
    const menu = buildEditMenu(context, 'linux', actions);
    expect(labels(menu).slice(0, 9)).toEqual([
      'hello',
      'help',
      'held',
      'hero',
      'halo',
      'Add "helo" to Dictionary',
      '-',
      'undo',
      'redo',
    ]);
    // Clicks whatever carries its own action. Of the six suggestions five became items, which with
    // the dictionary item makes six clicks in two callbacks.
    for (const item of menu) if (item.kind === 'item') item.click();
    expect(actions.replaceMisspelling).toHaveBeenCalledTimes(5);
    expect(actions.addToDictionary).toHaveBeenCalledExactlyOnceWith('helo');

    // A misspelled word without suggestions must not leave a dictionary item or a separator at the
    // top, so `undo` comes first.
    const plain = buildEditMenu({ misspelledWord: 'xqz', suggestions: [] }, 'darwin', actions);
    expect(labels(plain)[0]).toBe('undo');
    expect(labels(plain).at(-1)).toBe('toggleSmartDashes');
  });

  it('has the application’s own menu only on macOS', () => {
    expect(labels(buildApplicationMenu('darwin'))).toEqual([
      'appMenu',
      'fileMenu',
      'editMenu',
      'View',
      'windowMenu',
    ]);
    expect(labels(buildApplicationMenu('win32'))[0]).toBe('fileMenu');
  });
});

// Upper and lower case are mixed on purpose, because holding Shift changes the reported key.
// Control and Shift with C stays allowed, unlike the same keys with I.
it.each([
  ['F12', {}, true],
  ['F5', {}, true],
  ['I', { control: true, shift: true }, true],
  ['j', { meta: true, alt: true }, true],
  ['c', { control: true }, false],
  ['C', { control: true, shift: true }, false],
  ['r', { control: true }, true],
  ['r', {}, false],
])('tells developer shortcuts: %s with %j', (key, held, answer) => {
  expect(isDeveloperShortcut({ key, control: false, shift: false, alt: false, meta: false, ...held })).toBe(
    answer,
  );
});

describe('the main window', () => {
  // Assigned by `openMainWindows`, so each test has to call that first; otherwise the clean-up has
  // no shell of its own to dispose of.
  let shell: ScriptedShell;
  afterEach(() => shell.dispose());

  function openMainWindows(options: ScriptedShellOptions = {}) {
    shell = createScriptedShell(options);
    const spans: string[] = [];
    const logger = {
      info: vi.fn(),
      warn: vi.fn(),
      error: vi.fn(),
      debug: vi.fn(),
      setContext: vi.fn(),
      bootId: '',
    };
    const crashReporter = {
      ...silentCrashReporter,
      // Writes the name when a span starts and the name with a leading slash when it ends, so one
      // list shows both nesting and order.
      startSpan: (name: string) => {
        spans.push(name);
        return () => void spans.push(`/${name}`);
      },
    };
    const windows = new MainWindows({ shell, environment, observability: { logger, crashReporter } });
    return { windows, spans, logger };
  }

  it('is kept on its page; only external links leave it, through the system', async () => {
    const { windows } = openMainWindows();
    await windows.createMainWindow();
    const [window] = shell.windows.all();
    expect(window?.options).toMatchObject({
      page: environment.pagePath,
      titleBarOverlay: { height: 36 },
      developerTools: true,
    });
    const contents = window!.contents;
    expect(contents.navigate(`${ownPage}#/chats`)).toBe(true);
    expect(contents.navigate('https://example.org/')).toBe(false);
    // One address per scheme. Plain HTTP is refused like the script and file addresses, which
    // leaves a single opened link.
    for (const url of ['http://a.b/', 'https://a.b/', 'javascript:alert(1)', 'file:///etc/passwd']) {
      contents.openWindow(url);
    }
    expect(shell.opener.opened).toEqual([{ kind: 'external', target: 'https://a.b/' }]);
    // This program is not locked down, as `developerTools: true` above shows, so no key filter is
    // set and F12 gets through.
    expect(contents.pressKey({ key: 'F12' })).toBe(true);
  });

  it('times and logs the first load of the process only', async () => {
    const { windows, spans, logger } = openMainWindows();
    await windows.createMainWindow();
    const [first] = shell.windows.all();
    first?.contents.finishLoad();
    // The second finish must go unheard: the listeners are removed when the first load settles, so
    // one log entry and one span end are expected.
    first?.contents.finishLoad();
    await windows.createMainWindow();
    // A failure in the second window is not logged, because the process has already seen its first
    // load settle.
    shell.windows.all()[1]?.contents.failLoad({ code: -6, description: 'gone', url: ownPage });
    expect(spans).toEqual([
      'ready_to_first_window',
      '/ready_to_first_window',
      'window_created_to_did_finish_load',
      '/window_created_to_did_finish_load',
    ]);
    expect(logger.info.mock.calls).toEqual([['Main window loaded']]);
    expect(logger.error).not.toHaveBeenCalled();
  });
});
