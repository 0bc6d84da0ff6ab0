/*
 * Checks the page's file, log, diagnostics and chat export channels by calling them as the page
 * would, then looking at what the scripted shell and the disk saw. Tests that use a channel first
 * call `start`, which fills the shared `core`, `observability` and `telegram`; the hook after each
 * test closes the first two and deletes the temporary `root`. Answers to dialogs are queued before
 * the call that opens the dialog, and a file dialog without one counts as canceled. Where a test
 * needs a grant without a dialog, it gives it to the guard directly.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { ScriptedShellOptions } from '../../platform/scripted';
import { MainObservability, silentCrashReporter } from '../observability';
import { createTestCore, type TestCore } from '../testing';
import { FileAccessGuard, registerFileIpc, type TelegramInvoke } from '.';
import type { ExportedMessage } from './chat-export';
import { describeMessageForExport } from './message-text';

let root: string;
let core: TestCore;
let observability: MainObservability;
/**
 * Read through the getter given to `registerFileIpc`, so a test can put a Telegram in place after
 * `start` and the next export uses it.
 */
let telegram: TelegramInvoke | null;

/**
 * Registers the channels over a fresh core and guard below `root`, which `beforeEach` has to have
 * made. `telegram` goes back to null here, so a test assigns its own after this call, not before.
 */
async function start(options: ScriptedShellOptions = {}) {
  core = await createTestCore({ ...options, root });
  const profileFolder = join(root, 'profile');
  mkdirSync(profileFolder, { recursive: true });
  const guard = new FileAccessGuard(profileFolder);
  guard.initFileAccessRoots();
  observability = new MainObservability({
    shell: core.shell,
    profileFolder,
    channel: 'beta',
    release: '1.0.0+',
    commit: '',
    installationId: 'i',
    crashReporter: silentCrashReporter,
  });
  telegram = null;
  registerFileIpc({
    registry: core.registry,
    shell: core.shell,
    guard,
    observability,
    getTelegram: () => telegram,
  });
  return { ask: core.page.invoke, guard };
}

/**
 * Parent folders are made as needed and the absolute path comes back, since `fs:openPath` and
 * `files:allowDroppedFile` refuse relative ones.
 */
function file(path: string): string {
  const full = join(root, path);
  mkdirSync(dirname(full), { recursive: true });
  writeFileSync(full, 'content');
  return full;
}

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'zulvo-channels-'));
});
// The log and the core were given folders at or below `root`, so both are shut before it is
// deleted.
afterEach(() => {
  observability.close();
  core.dispose();
  rmSync(root, { recursive: true, force: true });
});

describe('dialogs', () => {
  it('let the page read what the user picked, in later runs too', async () => {
    const { ask } = await start();
    const path = file('documents/a.txt');
    await expect(ask('fs:readFile', path)).rejects.toThrow('File is not allowed for renderer access');
    // The answer serves one dialog. The second `dialog:openFile` below finds none left and gives
    // null.
    core.shell.dialogs.next({ path });
    expect(await ask('dialog:openFile', [{ name: 'Text', extensions: ['txt'] }])).toBe(path);
    expect(new TextDecoder().decode((await ask('fs:readFile', path)) as Uint8Array)).toBe('content');
    expect(await ask('dialog:openFile')).toBeNull();

    // A second guard over the same profile folder shares no memory with the first, so the grant
    // has to reach it through the disk.
    const nextRun = new FileAccessGuard(join(root, 'profile'));
    nextRun.initFileAccessRoots();
    expect(await nextRun.isPathAllowedForPage(path)).toBe(true);
  });

  it('propose a place to save to, whatever the sender of a file called it', async () => {
    const { ask, guard } = await start();
    const target = join(root, 'out.zip');
    core.shell.dialogs.next({ path: target });
    // `basename` cuts `../../.bashrc` down to `.bashrc`, and without a wanted folder the downloads
    // folder goes in front.
    expect(await ask('dialog:saveFile', { defaultFileName: '../../.bashrc' })).toBe(target);
    // U+202E turns the reading direction, so this name would show as `invoice_exe.pdf`. It and the
    // line break are dropped, which leaves the real ending in sight.
    await ask('dialog:saveFile', { defaultFileName: 'invoice_\u202efdp\n.exe', defaultDirectory: '/data' });
    // `..` names a folder, so nothing is left of the name and the proposal is `/data` itself.
    await ask('dialog:saveFile', { defaultFileName: '..', defaultDirectory: '/data' });
    await ask('dialog:saveFile', { defaultFileName: 'a.zip', defaultPath: '/data/b.zip' });
    await ask('dialog:saveFile');
    // One entry for each of the five calls, in order. `defaultPath` wins over the file name in the
    // fourth, and the fifth proposes nothing.
    expect(core.shell.dialogs.shown.map((dialog) => 'defaultPath' in dialog && dialog.defaultPath)).toEqual([
      join(core.shell.app.getPath('downloads'), '.bashrc'),
      '/data/invoice_fdp.exe',
      '/data',
      '/data/b.zip',
      undefined,
    ]);
    expect(guard.consumeSaveTarget(target)).toBe(true);
  });
});

describe('files', () => {
  it('are opened when allowed, and only shown when opening would run them', async () => {
    const { ask, guard } = await start();
    // The note lies in the folder of Telegram's files and needs no grant; `run.sh` lies outside it
    // and has to be allowed by hand.
    const [note, script] = [file('profile/tdlib-files/note.txt'), file('run.sh')];
    guard.allowFile(script);
    expect(await ask('fs:openPath', 'note.txt')).toEqual({ error: 'Invalid file path' });
    expect(await ask('fs:openPath', file('other.txt'))).toEqual({
      error: 'File is not allowed for renderer access',
    });
    expect(await ask('fs:openPath', note)).toEqual({ ok: true });
    expect(await ask('fs:openPath', script)).toEqual({ ok: true, revealed: true });
    // Taken literally, this path ends in `.` and has no file type to judge by. Normalizing turns
    // it back into `run.sh`, which is shown instead of run.
    expect(await ask('fs:openPath', `${script}/.`)).toEqual({ ok: true, revealed: true });
    core.shell.opener.pathError = 'No application';
    expect(await ask('fs:openPath', note)).toEqual({ error: 'No application' });
    // The two refused paths did not reach the opener, while the last attempt did, although it
    // failed.
    expect(core.shell.opener.opened.map(({ kind }) => kind)).toEqual(['path', 'reveal', 'reveal', 'path']);
  });

  // The file is called `note.txt` each time, so its first bytes decide. `#!` counts as a script
  // unless a proper AMR audio header follows: `#!AMR` with a path or arguments behind it is still
  // only shown. `MZ` followed by plain text stays a text, and an empty file is opened.
  it.each([
    ['\x7fELF', 'reveal'],
    ['#!/bin/sh', 'reveal'],
    ['#!AMR\n<\x91', 'path'],
    ['#!AMR-WB_MC1.0\n', 'path'],
    ['#!AMR/../run\n', 'reveal'],
    ['#!AMR -c run\n', 'reveal'],
    ['MZ\x90\0', 'reveal'],
    ['MZ 12 is the room', 'path'],
    ['', 'path'],
  ])('called a text are taken for what they are: %j for %s', async (beginning, kind) => {
    const { ask } = await start();
    const note = file('profile/tdlib-files/note.txt');
    // Latin-1 writes one byte for each of these characters. UTF-8 would turn `\x90` into two
    // bytes, and the file would no longer begin as the table says.
    writeFileSync(note, beginning, 'latin1');
    await ask('fs:openPath', note);
    expect(core.shell.opener.opened).toMatchObject([{ kind }]);
  });

  it('from Telegram and from the page carry the system’s mark of a download', async () => {
    // The platform of the shell picks the marker, so the Windows one runs on other systems too.
    // There `:Zone.Identifier` is simply part of a file name that can be read back.
    const { ask, guard } = await start({ platform: 'win32' });
    const downloaded = file('profile/tdlib-files/note.txt');
    const own = file('own.txt');
    guard.allowFile(own);
    await ask('fs:openPath', downloaded);
    const pasted = (await ask('save-pasted-file', new Uint8Array([1]), 'help.chm')) as string;
    expect(await ask('fs:openPath', pasted)).toEqual({ ok: true, revealed: true });
    // This file lies in neither the Telegram nor the pasted folder, so it is opened without a
    // mark.
    await ask('fs:openPath', own);
    for (const marked of [downloaded, pasted]) {
      expect(readFileSync(`${marked}:Zone.Identifier`, 'utf8')).toBe('[ZoneTransfer]\r\nZoneId=3\r\n');
    }
    expect(() => readFileSync(`${own}:Zone.Identifier`)).toThrow();
  });

  // The marker for macOS starts `/usr/bin/xattr`, which is expected to fail on other systems. On a
  // real Mac it could work and no warning would appear, hence the skip.
  it.skipIf(process.platform === 'darwin')('are opened after a warning when the mark fails', async () => {
    const { ask } = await start({ platform: 'darwin' });
    expect(await ask('fs:openPath', file('profile/tdlib-files/note.txt'))).toEqual({ ok: true });
    expect(core.shell.dialogs.shown).toMatchObject([
      { title: 'Download protection unavailable', message: expect.stringContaining('“note.txt”') },
    ]);
  });

  it('are granted when dropped, folders are not', async () => {
    const { ask } = await start();
    const path = file('dropped/a.png');
    expect(await ask('files:allowDroppedFile', path)).toBeNull(); // only named by a script so far
    expect(await ask('files:isAllowed', path)).toBe(false);
    // All three count as given by the user from here on, so the two refusals below come from the
    // checks for a regular file and an absolute path.
    for (const dropped of [path, dirname(path), 'a.png']) core.page.dropFile(dropped);
    expect(await ask('files:allowDroppedFile', dirname(path))).toBeNull();
    expect(await ask('files:allowDroppedFile', 'a.png')).toBeNull();
    expect(await ask('files:allowDroppedFile', path)).toBe(path);
    expect(await ask('files:isAllowed', path)).toBe(true);
    expect(await ask('files:isAllowed', 5)).toBe(false);
  });

  it('are made of pasted bytes, each in a folder of its own', async () => {
    const { ask, guard } = await start();
    const save = async (...args: unknown[]) => (await ask('save-pasted-file', ...args)) as string;
    const path = await save(new Uint8Array([104, 105]), '../../climb.txt');
    expect(basename(path)).toBe('climb.txt');
    // Between the media folder and the file lies one folder, made for this paste alone.
    expect(dirname(dirname(path))).toBe(guard.pastedMediaDir);
    expect(readFileSync(path, 'utf8')).toBe('hi');
    expect(await ask('files:isAllowed', path)).toBe(true);
    // A bare `ArrayBuffer` is accepted as well, and a missing name falls back to `pasted-file`.
    expect(basename(await save(new Uint8Array([1]).buffer))).toBe('pasted-file');
    // Writing an object that holds no bytes fails, which the page sees as null and not as a
    // rejected call.
    expect(await save({ not: 'bytes' }, 'a')).toBeNull();
    expect(await ask('get-image-path', '/a b.png')).toBe('local-file://file?path=%2Fa%20b.png');
  });
});

it('takes log lines and heartbeats of the page within bounds', async () => {
  const { ask } = await start();
  // With the writer replaced, the test can tell a line refused by the handler from one that was
  // passed on.
  const write = vi.spyOn(observability, 'writeSerializedLog').mockReturnValue(true);
  expect(await ask('observability:log', { level: 'trace', line: '{}' })).toBe(false);
  // One character over the limit; the line of 65,536 further down just fits.
  expect(await ask('observability:log', { level: 'info', line: 'x'.repeat(65_537) })).toBe(false);
  expect(await ask('observability:log')).toBe(false);
  expect(write).not.toHaveBeenCalled();
  expect(await ask('observability:log', { level: 'info', line: 'x'.repeat(65_536) })).toBe(true);
  expect(await ask('observability:rendererHeartbeat')).toBe(true);
  expect(await ask('observability:getDebugInfo')).toMatchObject({ installationId: 'i', channel: 'beta' });
});

describe('the chat export', () => {
  /** A Telegram with `count` messages, one a second, that returns pages of varying length. */
  function history(count: number): TelegramInvoke {
    // Counts the pages so that the first holds a single message. An export that took a short page
    // for the end would stop there.
    let pages = 0;
    return async ({ from_message_id, limit }) => {
      // 0 asks for the newest message; otherwise the page starts one below the given id. With 250
      // messages the pages run 250, 249 to 150, 149 to 50, 49 to 1, then an empty one.
      const newest = from_message_id === 0 ? count : (from_message_id as number) - 1;
      const length = Math.min(newest, pages++ === 0 ? 1 : (limit as number));
      // Id and date are the same number, so a range of times can be counted off in ids.
      const messages: ExportedMessage[] = Array.from({ length }, (_, index) => ({
        id: newest - index,
        date: newest - index,
        sender_id: { user_id: 7 },
        content: { _: 'messageText', text: { text: `<b>${newest - index}</b> & "more"` } },
      }));
      return { _: 'messages', messages };
    };
  }

  const saveTo = (name: string) => {
    const path = join(root, name);
    core.shell.dialogs.next({ path });
    return path;
  };

  it('goes on to the first message, though pages may be short', async () => {
    const { ask } = await start();
    expect(await ask('export:chatHistory', { chat_id: 5, format: 'json' })).toEqual({
      error: 'TDLib client not initialized',
    });
    telegram = history(250);
    const path = saveTo('chat.json');
    expect(await ask('export:chatHistory', { chat_id: 5, format: 'json' })).toEqual({
      success: true,
      path,
      messageCount: 250,
    });
    const messages: ExportedMessage[] = JSON.parse(readFileSync(path, 'utf8'));
    expect(messages.map(({ id }) => id)).toEqual(Array.from({ length: 250 }, (_, index) => 250 - index));
    // The first dialog belongs to the successful export: the call without a client ended before
    // showing one.
    expect(core.shell.dialogs.shown[0]).toMatchObject({
      defaultPath: join(core.shell.app.getPath('downloads'), 'chat-export-5.json'),
      filters: [{ name: 'JSON', extensions: ['json'] }],
    });
    expect(await ask('export:chatHistory', { chat_id: 5, format: 'json' })).toEqual({ canceled: true });
  });

  it('ends when Telegram repeats itself, and at the wanted time', async () => {
    const { ask } = await start();
    const requests: unknown[] = [];
    const real = history(1000);
    telegram = (request) => {
      requests.push(request);
      return real(request);
    };
    saveTo('part.json');
    // The pages are 1000, then 999 to 900, then 899 to 800. The date 800 lies before 850, so no
    // fourth request follows, and 950 down to 850 make 101 messages.
    const wanted = { chat_id: 5, format: 'json', from_date: 850, to_date: 950 };
    expect(await ask('export:chatHistory', wanted)).toMatchObject({ messageCount: 101 });
    expect(requests).toHaveLength(3);

    saveTo('open-ended.json');
    // Null means no upper bound: 1000 down to 850 make 151.
    expect(await ask('export:chatHistory', { ...wanted, to_date: null })).toMatchObject({
      messageCount: 151,
    });

    // The same page comes back for any request. Message 9 is taken once; the next page holds
    // nothing older than 9, and the loop ends.
    telegram = async () => ({ messages: [{ id: 9, date: 1 }] });
    saveTo('same.json');
    expect(await ask('export:chatHistory', { chat_id: 5, format: 'json' })).toMatchObject({
      messageCount: 1,
    });
  });

  it('writes a page in which no message can smuggle markup', async () => {
    const { ask } = await start();
    telegram = history(2);
    const path = saveTo('chat.html');
    await ask('export:chatHistory', { chat_id: 5, format: 'html' });
    const page = readFileSync(path, 'utf8');
    expect(page).toContain('<h1>Chat Export (2 messages)</h1>');
    // The match begins after the time, whose form depends on locale and time zone, and runs on
    // into the next message to show that the first one closes properly.
    expect(page).toContain(
      ' 7:</strong> &lt;b&gt;2&lt;/b&gt; &amp; &quot;more&quot;</div>\n<div class="message">',
    );
  });

  // An empty caption adds nothing to the label, a missing file name leaves its place blank, and
  // `messageDice` gives `[Dice]`, its type without the prefix.
  it.each<[string, object | null]>([
    ['', null],
    ['[Photo]', { _: 'messagePhoto', caption: { text: '' } }],
    ['[Video] Look', { _: 'messageVideo', caption: { text: 'Look' } }],
    [
      '[File: a.pdf] Read',
      { _: 'messageDocument', document: { file_name: 'a.pdf' }, caption: { text: 'Read' } },
    ],
    ['[File: ]', { _: 'messageDocument' }],
    [
      '[Contact: Ada Lovelace]',
      { _: 'messageContact', contact: { first_name: 'Ada', last_name: 'Lovelace' } },
    ],
    ['[Poll: Now?]', { _: 'messagePoll', poll: { question: { _: 'formattedText', text: 'Now?' } } }],
    ['[Changed title to "New"]', { _: 'messageChatChangeTitle', title: 'New' }],
    ['Service text', { _: 'messageCustomServiceAction', text: 'Service text' }],
    ['[Dice]', { _: 'messageDice', value: 3 }],
  ])('describes a message as %j', (text, content) => {
    expect(describeMessageForExport(content)).toBe(text);
  });
});
