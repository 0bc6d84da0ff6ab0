/*
 * Exercises the file guard, the `local-file` scheme and the check for risky names, mostly on real
 * files and links. Before each test a fresh temporary folder is made, with a profile folder inside
 * it and a guard built on that profile; afterwards the whole folder is removed. The tests share
 * these through three variables, so nothing granted in one test reaches the next. Requests go
 * through the handler with that same guard, while the range cases call the response builder
 * directly with invented sizes.
 */
import {
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { FileAccessGuard, handleLocalFileRequest, isRiskyFileType, localFileAddress } from '.';
import { buildRangeResponse } from './local-file';

let root: string;
let profile: string;
let guard: FileAccessGuard;

/** Writes a file below the test's folder, with the folders on the way. */
function file(path: string, content = 'x'): string {
  const full = join(root, path);
  // `join` resolves the `..` in the text, which leaves the parent folder of the new file.
  mkdirSync(join(full, '..'), { recursive: true });
  writeFileSync(full, content);
  return full;
}

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'zulvo-files-'));
  profile = join(root, 'profile');
  mkdirSync(profile);
  guard = new FileAccessGuard(profile);
});
afterEach(() => {
  rmSync(root, { recursive: true });
});

describe('the guard', () => {
  it('allows the media folders and named files, whichever way a link leads to them', async () => {
    guard.initFileAccessRoots();
    const media = file('profile/tdlib-files/photos/1.jpg');
    const secret = file('secret.txt');
    // Needs the media file written first, because that call creates `tdlib-files`, where this link
    // is placed.
    symlinkSync(secret, join(profile, 'tdlib-files/link.jpg'));
    symlinkSync(media, join(root, 'shortcut.jpg'));

    expect(await guard.isPathAllowedForPage(media)).toBe(true);
    expect(await guard.isPathAllowedForPage(join(root, 'shortcut.jpg'))).toBe(true);
    // What counts is where a link ends: this one lies in a media folder but leads outside it. It
    // passes further down, once its target is allowed by name.
    expect(await guard.isPathAllowedForPage(join(profile, 'tdlib-files/link.jpg'))).toBe(false);
    expect(await guard.isPathAllowedForPage(join(profile, 'tdlib-files/photos'))).toBe(false);
    expect(await guard.isPathAllowedForPage(join(profile, 'tdlib-files/../../secret.txt'))).toBe(false);
    guard.allowFile(secret);
    expect(await guard.isPathAllowedForPage(join(profile, 'tdlib-files/link.jpg'))).toBe(true);
  });

  it('refuses a path that reads like an allowed file but leads to another', async () => {
    guard.allowFile(file('note.txt'));
    file('private/note.txt');
    mkdirSync(join(root, 'private/folder'));
    symlinkSync(join(root, 'private/folder'), join(root, 'link'));
    // Read as text, this is the allowed `note.txt`. The system follows `link` to `private/folder`
    // first, so `..` means `private` and the path opens `private/note.txt`. The path is built with
    // a template because `join` would resolve the `..` before the guard sees it.
    expect(await guard.isPathAllowedForPage(`${root}/link/../note.txt`)).toBe(false);
    // `private` is a real folder, so both ways of reading the path end at the allowed file.
    expect(await guard.isPathAllowedForPage(`${root}/private/../note.txt`)).toBe(true);
  });

  it('allows media of a profile behind a link, also in folders made later', async () => {
    symlinkSync(profile, join(root, 'home'));
    const linked = new FileAccessGuard(join(root, 'home'));
    linked.initFileAccessRoots();
    // Written only after the roots were set up through the link, so the guard has to match a file
    // that did not exist then.
    file('profile/tdlib-files/1.jpg');
    expect(await linked.isPathAllowedForPage(join(root, 'home/tdlib-files/1.jpg'))).toBe(true);
  });

  it('does not even look at a network path that nobody has allowed', async () => {
    const path = file('shared.txt');
    // The path already begins with a slash, so this one begins with two, as network paths do. On
    // Linux and macOS it still opens the same file, which lets the last expectation succeed.
    const network = `/${path}`;
    expect(guard.isForeignNetworkPath(network)).toBe(true);
    expect(await guard.isPathAllowedForPage(network)).toBe(false);
    guard.allowFile(network);
    expect(await guard.isPathAllowedForPage(network)).toBe(true);
  });

  it('finds the files that a Telegram object names, through cycles', async () => {
    const path = file('a.png');
    const photo: Record<string, unknown> = { sizes: [{ photo: { local: { _: 'localFile', path } } }] };
    // A walk that did not remember the objects it has seen would never end here.
    photo.self = photo;
    // The second object has a `path` but lacks the `localFile` mark that the first one carries, so
    // its file stays refused.
    guard.allowEmbeddedLocalFiles({ items: [photo], other: { path: file('b.png') } });
    expect(await guard.isPathAllowedForPage(path)).toBe(true);
    expect(await guard.isPathAllowedForPage(join(root, 'b.png'))).toBe(false);
  });

  it('remembers the last 500 files that the user has granted', async () => {
    const stored = join(profile, 'user-granted-files.json');
    // One more than is kept. The list runs from oldest to newest, so loading it drops `names[0]`.
    const names = Array.from({ length: 501 }, (_, index) => file(`granted/${index}`));
    writeFileSync(stored, JSON.stringify(names));
    guard.initFileAccessRoots();
    expect(await guard.isPathAllowedForPage(names[0])).toBe(false);
    expect(await guard.isPathAllowedForPage(names[1])).toBe(true);

    // The loaded list holds names 1 to 500. Granting `names[0]` appends it and pushes out
    // `names[1]`; granting `names[2]` again moves it to the end without a second entry; the
    // relative path is ignored. That leaves 500 entries ending in 0 and 2.
    guard.grantUserFile(names[0]!);
    guard.grantUserFile(names[2]!);
    guard.grantUserFile('relative.txt');
    const list: string[] = JSON.parse(readFileSync(stored, 'utf8'));
    expect(list).toHaveLength(500);
    expect(list.slice(-2)).toEqual([names[0], names[2]]);
    expect(list).not.toContain(names[1]);
    expect(await guard.isPathAllowedForPage(names[1])).toBe(true); // until the program ends
    // The mask removes the bits for the kind of file. What remains lets only the owner read and
    // write the list.
    expect(statSync(stored).mode & 0o777).toBe(0o600);

    // An unreadable list must not keep the program from starting.
    writeFileSync(stored, '{"broken":');
    expect(() => new FileAccessGuard(profile).initFileAccessRoots()).not.toThrow();
  });

  it('lets a save target be used once', () => {
    guard.grantSaveTarget(join(root, 'out/../a.zip'));
    expect(guard.consumeSaveTarget(join(root, 'a.zip'))).toBe(true);
    // The first successful call used up the grant.
    expect(guard.consumeSaveTarget(join(root, 'a.zip'))).toBe(false);
    expect(guard.consumeSaveTarget(7)).toBe(false);
  });

  it('prunes pasted media after 30 days', async () => {
    const day = 86_400_000;
    const now = Date.now();
    const age = (name: string, days: number) =>
      utimesSync(join(guard.pastedMediaDir, name), new Date(), new Date(now - days * day));
    // There is nothing to prune yet, and that must not be an error.
    await guard.prunePastedMedia(now);
    file('profile/pasted-media/old/a.png');
    file('profile/pasted-media/older.png');
    file('profile/pasted-media/new/a.png');
    // Ages are set after all files are written, since adding a file to a folder renews the
    // folder's time. The file inside `old` stays new, so it is the age of the folder itself that
    // decides.
    age('old', 31);
    age('older.png', 40);
    age('new', 29);
    await guard.prunePastedMedia(now);
    expect(await guard.isPathAllowedForPage('')).toBe(false);
    expect(statSync(join(guard.pastedMediaDir, 'new/a.png')).isFile()).toBe(true);
    expect(() => statSync(join(guard.pastedMediaDir, 'old'))).toThrow();
    expect(() => statSync(join(guard.pastedMediaDir, 'older.png'))).toThrow();
  });
});

describe('the scheme', () => {
  const ask = (url: string, headers: Record<string, string> = {}) =>
    handleLocalFileRequest(guard, { url, method: 'GET', headers });

  it('serves an allowed file, or a part of it', async () => {
    // The name is full of characters that an address must escape. A bare `+` in a query would come
    // back as a space, and a bare `%` would be a malformed escape.
    const path = file('Meine Döner+Liste 100%.txt', '0123456789');
    guard.allowFile(path);
    const whole = await ask(localFileAddress(path));
    expect(whole).toMatchObject({
      status: 200,
      headers: {
        'Accept-Ranges': 'bytes',
        'Cache-Control': 'no-store',
        'Content-Length': '10',
        'Content-Type': 'text/plain; charset=utf-8',
      },
    });
    expect(await text(whole.body as NodeJS.ReadableStream)).toBe('0123456789');

    // Both ends are included, so 2-4 is three bytes.
    const part = await ask(localFileAddress(path), { range: 'bytes=2-4' });
    expect(part).toMatchObject({
      status: 206,
      headers: { 'Content-Range': 'bytes 2-4/10', 'Content-Length': '3' },
    });
    expect(await text(part.body as NodeJS.ReadableStream)).toBe('234');
  });

  // A malformed escape is refused both in the query and in the path part. The network path gets
  // its 403 before the disk is touched, whereas the missing files get as far as `stat` and fail
  // there.
  it.each([
    ['local-file://file?path=relative.txt', 400, 'Invalid file path'],
    ['local-file://file?path=%2Fa%ZZ', 400, 'Invalid file path'],
    ['local-file://file/a%ZZ', 400, 'Invalid file path'],
    ['local-file://file?path=', 400, 'Invalid file path'],
    ['local-file://file?path=%2F%2Fserver%2Fshare%2Fa.png', 403, 'Forbidden'],
    ['local-file://file?path=%2Fno%2Fsuch%2Ffile', 404, 'File not found'],
    ['local-file://file/no/such/file', 404, 'File not found'],
  ])('answers %s with %i', async (url, status, body) => {
    expect(await ask(url)).toMatchObject({ status, body });
  });

  it('refuses folders and files that are not allowed', async () => {
    // The kind of file is checked before the guard is asked about the path, hence the different
    // text under the same status.
    expect(await ask(localFileAddress(root))).toMatchObject({ status: 403, body: 'Not a file' });
    expect(await ask(localFileAddress(file('a.txt')))).toMatchObject({ status: 403, body: 'Forbidden' });
  });

  // A suffix longer than the file is cut to the whole file but still answered with 206, and an end
  // past the last byte is pulled back: 150-999 of 200 bytes becomes 150-199, which is 50 bytes.
  // Offset 100 of 100 bytes is already past the end. The 416 answers carry no Content-Length.
  it.each([
    ['bytes=-500', 200, 206, 'bytes 0-199/200', '200'],
    ['BYTES=150-999 ', 200, 206, 'bytes 150-199/200', '50'],
    ['bytes=100-', 100, 416, 'bytes */100', undefined],
    ['bytes=9-3', 100, 416, 'bytes */100', undefined],
    ['bytes=-0', 100, 416, 'bytes */100', undefined],
    ['bytes=0-', 0, 416, 'bytes */0', undefined],
    ['bytes=0-0,5-9', 100, 200, undefined, '100'],
    ['items=0-9', 100, 200, undefined, '100'],
    ['bytes=-', 100, 200, undefined, '100'],
    [undefined, 0, 200, undefined, '0'],
  ])('answers the range %j of %i bytes with %i', (rangeHeader, size, status, contentRange, length) => {
    // With HEAD, in whatever case it is written, no stream is created, so the file need not exist.
    const answer = buildRangeResponse({ filePath: '/a.mp4', size, rangeHeader, method: 'head' });
    expect(answer.status).toBe(status);
    expect(answer.headers['Content-Range']).toBe(contentRange);
    expect(answer.headers['Content-Length']).toBe(length);
    expect(answer.body).toBeNull();
  });
});

it('takes for a risk what a double click might run, and a name that does not tell', () => {
  const isRisky = (name: string) => isRiskyFileType(`/a/${name}`);
  // `a.exe.` is judged without its final dot. `README` has no extension, and neither has
  // `.profile`, because `extname` does not count a leading dot.
  const risky = [
    'Setup.EXE',
    'run.sh',
    'holiday.pyzw',
    'help.chm',
    'disk.iso',
    'a.exe.',
    'README',
    '.profile',
  ];
  // Comparing the list of wrongly judged names makes a failure show which ones they are.
  expect(risky.filter((name) => !isRisky(name))).toEqual([]);
  // Only the last extension counts, so `notes.exe.pdf` is a PDF.
  const harmless = ['notes.exe.pdf', 'Photo.JPG', 'photos.zip', 'page.html', 'plan.drawio', 'letter.txt '];
  expect(harmless.filter(isRisky)).toEqual([]);
});
