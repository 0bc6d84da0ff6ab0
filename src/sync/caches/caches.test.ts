/*
 * Tests the caches of pictures, site icons and the activity feed against a real temporary folder
 * and a test database, while the network is mocked and time moves only when a test advances the
 * clock. Every test starts with a new folder, account and database, and with an empty list of the
 * paths that a cache has allowed the page to see. The icon tests cover the cache, the download and
 * the image conversion separately. The feed tests mostly drive the repository directly, and only
 * the last one goes through the fetcher.
 */
import {
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { type AccountContext, createAccountContext } from '../../core/account';
import type { Db } from '../../services/sqlite';
import { openTestDatabase } from '../../services/sqlite/testing';
import { ManualClock } from '../../shared/concurrency';
import { faviconHostFromUrl, isAllowedFaviconUrl } from '../../shared/favicons';
import type { WorkspaceActivityEntry } from '../../shared/workspace-records';
import { AccountDatabase } from '../account-database';
import { SyncEventEmitter } from '../supervisor/events';
import {
  activityRetentionMs,
  createActivityCacheRepository,
  type WorkspaceActivityPage,
} from './activity-cache';
import { ActivityFetcher } from './activity-fetcher';
import { AvatarCache, avatarExtension, avatarMaxBytes, avatarStableKey } from './avatar-cache';
import { FaviconCache } from './favicon-cache';
import { fetchFavicon, normalizeIcon } from './favicon-download';

let folder: string;
let account: AccountContext;
let db: Db;
let database: AccountDatabase;
let clock: ManualClock;
let allowed: string[];
const fetchMock = vi.fn<typeof fetch>();

beforeEach(() => {
  fetchMock.mockReset();
  vi.stubGlobal('fetch', fetchMock);
  folder = mkdtempSync(join(tmpdir(), 'zulvo-caches-'));
  clock = new ManualClock(Date.UTC(2026, 0, 1));
  account = createAccountContext(clock);
  db = openTestDatabase();
  account.taskDrain.start();
  // A picture is stored only while the account is active, so the account has to be established
  // before a cache is used.
  account.accountLifecycle.establish(db, 'subject', '1');
  database = new AccountDatabase(() => db, account);
  allowed = [];
});
afterEach(() => {
  rmSync(folder, { recursive: true, force: true });
  vi.unstubAllGlobals();
});

const allowFile = (path: string) => allowed.push(path);
/**
 * Each call builds a new response, because a body can be read only once and some tests download
 * several times.
 */
const answer = (
  body: BodyInit | null,
  headers: Record<string, string> = { 'content-type': 'image/png' },
  status = 200,
) => fetchMock.mockImplementation(async () => new Response(body, { status, headers }));

describe('avatars', () => {
  const link = 'https://store.example/bucket/avatars/s/1.png?signature=1';
  let cache: AvatarCache;
  beforeEach(() => {
    cache = new AvatarCache({
      account,
      database,
      clock,
      files: { avatarCacheDir: join(folder, 'avatars'), allowFile },
    });
  });
  // Names with a leading dot are left out, since unfinished downloads are staged in a hidden
  // folder beside the pictures.
  const stored = () => readdirSync(join(folder, 'avatars')).filter((name) => !name.startsWith('.'));
  // The payload has no type name, so it is the entity type that marks this event as one with a
  // picture.
  const event = (avatarImage: string | null, avatarType = 'image') => ({
    op: 'UPSERT' as const,
    entityType: 'subgroup' as const,
    entityId: 's',
    cursor: '1',
    tsMs: 1,
    payload: { avatarType, avatarImage },
  });
  // An omitted type reaches the event as undefined and so becomes "image" there.
  const imageOf = async (avatarImage: string | null, avatarType?: string) => {
    const [cached] = await cache.cacheOrgEvents([event(avatarImage, avatarType)]);
    return (cached as { payload: { avatarImage: string } }).payload.avatarImage;
  };

  // The file name is a hash of "avatars/s/1.png", the part of the path that both links share. The
  // second call therefore finds the file on disk and needs no download.
  it('are downloaded once, whatever signature their link carries', async () => {
    answer('picture');
    const path = await imageOf(link);
    expect(await imageOf(link.replace('signature=1', 'signature=2'))).toBe(path);
    expect(fetchMock).toHaveBeenCalledTimes(1);
    expect([readFileSync(path, 'utf8'), allowed[0]]).toEqual(['picture', path]);
    // The second row names a path outside the cache folder. Registration must pass over it,
    // although it stands in the database like the first.
    db.prepare(
      "INSERT INTO subgroups (id, avatarImage, status, rev) VALUES ('s', ?, 'active', '1'), ('t', '/etc/passwd', 'active', '1')",
    ).run(path);
    // Emptied so that only the paths allowed by the registration itself are compared.
    allowed.length = 0;
    cache.registerPersistedAvatarFiles();
    expect(allowed).toEqual([path]);
  });

  // The empty body passes the checks of status and type and fails on its length. The last case has
  // no content type, which is accepted, and is one byte over the limit, so it fails only while the
  // body is being read.
  it.each([
    ['a page instead of a picture', 'x', { 'content-type': 'text/html' }, 200],
    ['nothing', '', { 'content-type': 'image/png' }, 200],
    ['a refusal', 'x', { 'content-type': 'image/png' }, 403],
    ['too much, as announced', 'x', { 'content-length': String(avatarMaxBytes + 1) }, 200],
    ['too much, unannounced', new Uint8Array(avatarMaxBytes + 1), {}, 200],
  ])('keep their link when the store answers %s', async (_, body, headers, status) => {
    answer(body, headers as Record<string, string>, status);
    expect(await imageOf(link)).toBe(link);
    expect(stored()).toEqual([]);
  });

  it('leave no trace when the account has left meanwhile', async () => {
    fetchMock.mockImplementation(async () => {
      account.accountLifecycle.markIdentityPending();
      return new Response('picture');
    });
    expect(await imageOf(link)).toBe(link);
    expect([stored(), allowed]).toEqual([[], []]);
  });

  it('are given up after 15 seconds, never more than eight at once, and then left alone for a minute', async () => {
    fetchMock.mockImplementation(
      (_url, init) =>
        new Promise((_resolve, reject) => {
          // Rejects with the signal's own reason, as a real fetch does, so that the deadline can
          // be recognised as the cause.
          init?.signal?.addEventListener('abort', () => reject(init.signal?.reason));
        }),
    );
    // Nine links for eight slots, all on one host. The ninth waits for a slot and gets it only
    // after the others have timed out.
    const links = Array.from({ length: 9 }, (_, index) => `https://x.example/avatars/${index}.png`);
    const entities = links.map((avatarImage) => ({ avatarType: 'image', avatarImage }));
    const caching = cache.cacheAvatarEntities(entities);
    await vi.waitFor(() => expect(fetchMock).toHaveBeenCalledTimes(8));
    await clock.advance(15_000);
    expect((await caching).map(({ avatarImage }) => avatarImage)).toEqual(links);
    // Still eight: the timeouts have marked the store as silent, so the ninth returns its link
    // without a request.
    expect(fetchMock).toHaveBeenCalledTimes(8);
    // The pause began at 15 seconds and lasts 60, so it ends at 75, which is exactly the time now.
    // A store is skipped only while the end lies ahead, so it may be asked again.
    await clock.advance(60_000);
    answer('picture');
    const cached = await cache.cacheAvatarEntities(entities);
    // Both sides are sorted because the downloads may finish in any order.
    expect(cached.map(({ avatarImage }) => avatarImage).sort()).toEqual(allowed.sort());
    // Eight requests that timed out and nine new ones.
    expect(fetchMock).toHaveBeenCalledTimes(17);
  });

  it('are only fetched for pictures with an encrypted link', async () => {
    expect(await imageOf('http://x.example/avatars/1.png')).toBe('http://x.example/avatars/1.png');
    expect(await imageOf(link, 'initials')).toBe(link);
    expect(await imageOf(null)).toBeNull();
    expect(fetchMock).not.toHaveBeenCalled();
    // The key begins at the first "avatars" folder of the path, even when another one follows
    // deeper down.
    expect(avatarStableKey('https://x/u/avatars/org/avatars/p.png')).toBe('avatars/org/avatars/p.png');
    // The escape sequence is cut short, so decoding throws, and the link counts as one without a
    // key.
    expect(avatarStableKey('https://x/pictures/%E0%A4%A')).toBeNull();
    // An extension in the link wins over the content type: ".html" becomes ".img" even though the
    // answer claims to be a PNG. The content type decides only when the link has no extension.
    expect([
      avatarExtension('a/1.PNG', null),
      avatarExtension('a/1.html', 'image/png'),
      avatarExtension('a/1', 'image/webp'),
    ]).toEqual(['.png', '.img', '.webp']);
  });
});

describe('icons of sites', () => {
  const domains = { service: 'icons.example', content: 'static.example' };
  const fetchIcon = vi.fn<(host: string, signal: AbortSignal) => Promise<Uint8Array>>();
  let cache: FaviconCache;
  beforeEach(() => {
    // The icon names its host, so a test can tell from the stored file which site was asked for.
    fetchIcon.mockReset().mockImplementation(async (host) => Buffer.from(`icon of ${host}`));
    cache = new FaviconCache({
      account,
      clock,
      domains,
      fetchIcon,
      files: { faviconCacheDir: join(folder, 'icons'), allowFile },
    });
  });

  // Hosts come out in lower case, without a trailing dot and with other letters in their ASCII
  // form. IP addresses, single names and local names give null, and so does a label of 64 letters,
  // as DNS allows 63.
  it.each([
    ['https://WWW.Example.org./page', 'www.example.org'],
    ['http://bücher.example', 'xn--bcher-kva.example'],
    ['https://localhost.example', 'localhost.example'],
    ['https://127.0.0.1/', null],
    ['https://[::1]/', null],
    ['https://intranet', null],
    ['https://printer.local', null],
    [`https://${'a'.repeat(64)}.example`, null],
    ['ftp://example.org', null],
    ['no address', null],
    [null, null],
  ])('are looked for at %s as %s', (address, host) => {
    expect(faviconHostFromUrl(address)).toBe(host);
  });

  it('are fetched once a week, and shown for longer when there is no new one', async () => {
    // Two pages of one site asked for at the same time must share a single request and a single
    // file.
    const asked = await Promise.all(
      ['https://a.example/1', 'https://a.example/2'].map((url) => cache.resolve(url)),
    );
    const [path] = asked as [string];
    expect([new Set(asked).size, fetchIcon.mock.calls.length, readFileSync(path, 'utf8')]).toEqual([
      1,
      1,
      'icon of a.example',
    ]);
    // Eight days are more than the week for which an icon counts as new, so the next call asks
    // again. That request fails, and the old file is still given out.
    await clock.advance(8 * 24 * 3_600_000);
    fetchIcon.mockRejectedValue(new Error('away'));
    expect(await cache.resolve('https://a.example')).toBe(path);
    // This call follows the failure at once and sends no request, which keeps the count at two. A
    // minute later the site is asked again, and the count becomes three.
    expect(await cache.resolve('https://a.example')).toBe(path);
    expect(fetchIcon).toHaveBeenCalledTimes(2);
    await clock.advance(60_000);
    await cache.resolve('https://a.example');
    expect(fetchIcon).toHaveBeenCalledTimes(3);
  });

  it('make room for new ones, those not asked for the longest first', async () => {
    const newest = (await cache.resolve('https://a.example')) as string;
    // 41 files of 512 KiB make 20.5 MiB, enough for the next stored icon to start a clean-up.
    const old = Array.from({ length: 41 }, (_, index) =>
      join(folder, 'icons', `${String(index).padStart(64, '0')}.png`),
    );
    for (const [index, path] of old.entries()) {
      writeFileSync(path, new Uint8Array(512 * 1_024));
      // The access times differ by a second each while the modification times are all equal, so
      // only the access time can give the expected order.
      utimesSync(path, 1_000 + index, 1_000);
    }
    await cache.resolve('https://b.example');
    // The first file left is the one with index 2, so the two with the oldest access times are
    // gone.
    expect(old.map(existsSync).indexOf(true)).toBe(2);
    expect(existsSync(newest)).toBe(true);
  });

  it('are nobody’s once the account has left', async () => {
    fetchIcon.mockImplementation(async () => {
      // The account leaves while the icon is on its way, so the check made before the download is
      // not enough.
      account.accountLifecycle.markIdentityPending();
      return Buffer.from('icon');
    });
    expect(await cache.resolve('https://a.example')).toBeNull();
    expect(await cache.resolve('https://a.example')).toBeNull();
    // The icon folder must not even exist, so it may be created only when there is an icon to
    // store.
    expect([existsSync(join(folder, 'icons')), allowed]).toEqual([false, []]);
  });

  it('only come from the icon service', async () => {
    // A subdomain of an allowed domain passes, and so does port 443 when written out, since it is
    // the default for https.
    expect(isAllowedFaviconUrl('https://t1.static.example:443/x', domains)).toBe(true);
    // One address for each reason to refuse: no encryption, credentials in the address, another
    // port, and a host that merely ends in the same letters without a dot before them.
    for (const address of [
      'http://icons.example',
      'https://u:p@icons.example',
      'https://icons.example:8443',
      'https://evilicons.example',
    ]) {
      expect(isAllowedFaviconUrl(address, domains)).toBe(false);
    }
    const redirect = (location: string) => async () =>
      new Response(null, { status: 302, headers: { location } });
    const fetchIt = () => fetchFavicon('a.example', domains, new AbortController().signal);
    fetchMock.mockImplementation(redirect('https://elsewhere.example'));
    await expect(fetchIt()).rejects.toThrow('Invalid favicon provider');
    // The reset also clears the count of calls, so the four below belong to this attempt alone:
    // the first request and three redirects. The target is an allowed host here, so only the
    // number of redirects can end the attempt.
    fetchMock.mockReset().mockImplementation(redirect('https://static.example/again'));
    await expect(fetchIt()).rejects.toThrow('Invalid favicon redirect');
    expect(fetchMock).toHaveBeenCalledTimes(4);
    expect(fetchMock.mock.calls[0]?.[0]).toBe('https://icons.example/s2/favicons?domain=a.example&sz=64');
  });

  it('become small pictures of one size, whatever they were', async () => {
    const picture = sharp({ create: { width: 20, height: 10, channels: 4, background: '#ff0000' } });
    const png = await picture.png().toBuffer();
    // An icon file with a single image: 6 bytes for the file header and 16 for the one entry. The
    // entry holds the length of the image at 14 and its start at 18, which is 22, directly behind
    // the header.
    const header = Buffer.alloc(22);
    header.set([0, 0, 1, 0, 1, 0, 20, 10]);
    header.writeUInt32LE(png.length, 14);
    header.writeUInt32LE(header.length, 18);
    // The 22 bytes of the directory, a bitmap header of 40, then 4 bytes for the one pixel and 4
    // for its row of the mask. The length written into the entry is therefore 48.
    const bitmap = Buffer.alloc(22 + 40 + 8);
    bitmap.set([0, 0, 1, 0, 1, 0, 1, 1]);
    bitmap.writeUInt32LE(48, 14);
    bitmap.writeUInt32LE(22, 18);
    bitmap.writeUInt32LE(40, 22); // the bitmap's own header, with twice the height: colours, then the mask
    bitmap.writeInt32LE(1, 26);
    bitmap.writeInt32LE(2, 30);
    bitmap.writeUInt16LE(1, 34);
    bitmap.writeUInt16LE(32, 36);
    // The pixel begins at 62, after 22 and 40 bytes. Bitmaps store blue, green, red and alpha in
    // this order, so this is opaque red.
    bitmap.set([0, 0, 255, 255], 62);
    for (const bytes of [
      png,
      await picture.jpeg().toBuffer(),
      await picture.webp().toBuffer(),
      Buffer.concat([header, png]),
      bitmap,
    ]) {
      const icon = sharp(await normalizeIcon(bytes));
      expect(await icon.metadata()).toMatchObject({ format: 'png', width: 64, height: 64 });
      // The bound is below 255 because JPEG and WebP are lossy and may shift the red a little.
      expect((await icon.stats()).dominant.r).toBeGreaterThan(200);
    }
    await expect(normalizeIcon(Buffer.from('GIF89a'))).rejects.toThrow('Unsupported favicon format');
    // The first 30 bytes still carry the PNG signature, so the format is recognised and it is the
    // decoding that fails.
    await expect(normalizeIcon(png.subarray(0, 30))).rejects.toThrow('Invalid favicon image');
  });

  /** An ICO file of white bitmaps with one bit a pixel: for each, the size that it is listed with and its real one. */
  function icoOf(...sizes: Array<[listed: number, real: number]>): Buffer {
    const directory = Buffer.alloc(6 + 16 * sizes.length);
    directory.set([0, 0, 1, 0, sizes.length]);
    let offset = directory.length;
    const bitmaps = sizes.map(([listed, real], index) => {
      // A header of 40 bytes, a palette of two colours with 4 bytes each, then one bit a pixel for
      // the picture and again for the mask. A size of 32 gives 48 + 256 = 304 bytes. Only the
      // first colour is filled with white, and the zeroed pixels all point to it. Rows are padded
      // to 4 bytes, so the sizes should be multiples of 32.
      const bitmap = Buffer.alloc(40 + 8 + (2 * real * real) / 8).fill(255, 40, 44);
      // The last value covers two fields of 16 bits: its low half leaves the number of planes at
      // 0, and its high half sets one bit a pixel.
      for (const [at, value] of [40, real, 2 * real, 1 << 16].entries()) bitmap.writeUInt32LE(value, 4 * at);
      // A size of 256 does not fit into a byte and is written as 0, which the format reads as 256.
      directory.set([listed % 256, listed % 256], 6 + 16 * index);
      directory.writeUInt32LE(bitmap.length, 6 + 16 * index + 8);
      directory.writeUInt32LE(offset, 6 + 16 * index + 12);
      offset += bitmap.length;
      return bitmap;
    });
    return Buffer.concat([directory, ...bitmaps]);
  }

  it('are unpacked in one size only, and in none that no icon has', async () => {
    // Two entries make a directory of 38 bytes, so bytes 38 to 77 are the header of the smaller
    // bitmap. With that header ruined, the conversion succeeds only if it leaves this bitmap alone
    // and unpacks the larger one.
    const damagedBesides = icoOf([32, 32], [256, 256]).fill(255, 38, 78);
    expect((await sharp(await normalizeIcon(damagedBesides)).stats()).dominant.r).toBeGreaterThan(200);
    // The first file lists 32 pixels but holds a bitmap of 1,024, the second has no entries, and
    // the third ends after 6 + 16 + 40 + 8 = 70 bytes, just before its pixels.
    for (const bytes of [icoOf([32, 1_024]), icoOf(), icoOf([32, 32]).subarray(0, 70)]) {
      await expect(normalizeIcon(bytes)).rejects.toThrow('Invalid favicon image');
    }
  });

  // The unannounced body has 524,289 bytes, one more than 512 KiB. It fails with a message of its
  // own, as its size shows only while it is being read.
  it.each([
    ['a refusal', 'x', {}, 404, 'Invalid favicon response'],
    ['too much, as announced', 'x', { 'content-length': '600000' }, 200, 'Invalid favicon response'],
    ['too much, unannounced', new Uint8Array(524_289), {}, 200, 'Favicon too large'],
  ])('are not taken when the service answers %s', async (_, body, headers, status, message) => {
    answer(body, headers as Record<string, string>, status);
    await expect(fetchFavicon('a.example', domains, new AbortController().signal)).rejects.toThrow(message);
  });
});

describe('the activity feed', () => {
  const orgId = 'org';
  // Id, cursor and position are the same text, so a read position of "1" covers exactly the entry
  // "1".
  const entry = (id: string, changes: Partial<WorkspaceActivityEntry> = {}): WorkspaceActivityEntry => ({
    id,
    cursor: id,
    position: id,
    tsMs: clock.now(),
    audience: 'workspace',
    contactId: null,
    payload: { action: 'created', actorId: '2' },
    unread: true,
    ...changes,
  });
  // The cursor is "9" unless a test changes it, which is why later pages are applied as asked from
  // "9".
  const page = (changes: Partial<WorkspaceActivityPage>): WorkspaceActivityPage => ({
    entries: [],
    invalidations: [],
    cursor: '9',
    olderCursor: null,
    reset: false,
    readPosition: '0',
    unreadCount: 0,
    ...changes,
  });
  // A new repository for each use, so whatever one call leaves for the next has gone through the
  // database.
  const feed = () => createActivityCacheRepository(db, clock);
  const ids = () =>
    feed()
      .read('1', orgId)
      .entries.map(({ id }) => id);

  // Without an accepted membership the viewer would get an empty feed, as the stranger does
  // further down.
  beforeEach(() => {
    db.prepare(
      `INSERT INTO memberships (id, organizationId, entityId, entityType, telegramUserId, role, invitationStatus, status, rev)
       VALUES ('m', 'org', 'org', 'organization', '1', 'member', 'accepted', 'active', '1')`,
    ).run();
  });

  it('names removed chats, and takes no upgraded group for one', () => {
    // Both chats are marked as removed, but group 6 has been upgraded to a supergroup. Its entry
    // must appear as an update, while group 5 really is gone. There is no row at all for "c3", so
    // its entry stays without a name.
    db.exec(`INSERT INTO group_chats (id, organizationId, telegramChatId, status)
        VALUES ('c1', 'org', '-5', 'removed'), ('c2', 'org', '-6', 'removed');
      INSERT INTO td_chats (chat_id, title, raw_json) VALUES
        ('-5', 'Choir', '{"type":{"basic_group_id":5}}'), ('-6', 'Fair', '{"type":{"basic_group_id":6}}');
      INSERT INTO td_basic_groups (basic_group_id, raw_json) VALUES
        ('5', '{"upgraded_to_supergroup_id":0}'), ('6', '{"upgraded_to_supergroup_id":9}')`);
    const removal = (targetId: string) => ({
      payload: { category: 'chat', action: 'removed', actorId: '2', targetId },
    });
    const entries = [entry('1', removal('c1')), entry('2', removal('c2')), entry('3', removal('c3'))];
    feed().apply('1', orgId, page({ entries }), 'sync', null);
    const shown = feed()
      .read('1', orgId)
      .entries.map(({ payload }) => [payload.action, payload.targetName]);
    // The newest entry comes first, so the order is the reverse of the one applied.
    expect(shown).toEqual([
      ['removed', undefined],
      ['updated', 'Fair'],
      ['removed', 'Choir'],
    ]);
  });

  it('shows members what they may see, and their own doings as read', () => {
    const deleted = { action: 'contact_deleted' };
    // Entry 1 is exactly as old as the retention allows and must still be shown. Entry 2 is the
    // viewer's own, with its payload as JSON text.
    const entries = [
      entry('1', { tsMs: clock.now() - activityRetentionMs }),
      entry('2', { payload: JSON.stringify({ actorId: '1' }) as never }),
      entry('3', { audience: 'contact', contactId: 'c' }),
      entry('4', { audience: 'contact', contactId: 'd', payload: deleted }),
      entry('5', { audience: 'contact', contactId: 'hidden' }),
    ];
    feed().apply('1', orgId, page({ entries, unreadCount: 4, readPosition: '1' }), 'sync', null);
    // The page reports 4 unread, but nothing unread is visible: entry 1 lies at the read position,
    // entry 2 is the viewer's own, and the other three belong to contacts not yet known here.
    expect(feed().read('1', orgId)).toMatchObject({ unreadCount: 0, readPosition: '1', cursor: '9' });
    expect(ids()).toEqual(['2', '1']);
    feed().apply('1', orgId, page({ entries: [entry('6')], unreadCount: 5, cursor: '9' }), 'sync', '9');
    // A limit of 0 returns no entries but still a count: only entry 6 is both visible and unread,
    // although the page says 5.
    expect(feed().read('1', orgId, 0)).toMatchObject({ entries: [], unreadCount: 1 }); // without the hidden ones
    expect(feed().read('1', orgId, 1).entries).toMatchObject([{ id: '6' }]);
    db.prepare("DELETE FROM workspace_activity_cache WHERE event_id = '6'").run();
    db.prepare('UPDATE workspace_activity_cache_state SET unread_count = 4').run();
    db.prepare("INSERT INTO org_sync_state (org_id, status) VALUES ('org', 'CATCHING_UP')").run();
    db.prepare(
      "INSERT INTO contact_projection_state (viewer_id, organization_id, status) VALUES ('1', 'org', 'SYNCED')",
    ).run();
    // Contact "d" gets no rows on purpose: entry 4 must be shown all the same, because it tells of
    // a deleted contact.
    for (const [contact, canView] of Object.entries({ c: true, hidden: false })) {
      db.prepare(
        "INSERT INTO workspace_contact_lifecycle (viewer_id, organization_id, contact_id, status) VALUES ('1', 'org', ?, 'active')",
      ).run(contact);
      db.prepare(
        "INSERT INTO workspace_contacts (viewer_id, organization_id, contact_id, capabilities_json) VALUES ('1', 'org', ?, ?)",
      ).run(contact, JSON.stringify({ canView }));
    }
    expect(ids()).toEqual(['4', '3', '2', '1']);
    // The count is the stored 4 here, although only two of the entries shown are unread.
    expect(feed().read('1', orgId).unreadCount).toBe(4);
    expect(
      feed()
        .read('1', orgId)
        .entries.map(({ unread }) => unread),
    ).toEqual([true, true, false, false]);
    expect(feed().read('stranger', orgId)).toEqual({
      entries: [],
      cursor: null,
      olderCursor: null,
      unreadCount: 0,
    });
  });

  it('forgets what the backend takes back, and never goes back in reading', () => {
    const contact = { audience: 'contact', contactId: 'c' };
    feed().apply(
      '1',
      orgId,
      page({
        entries: [
          entry('1'),
          entry('2', contact),
          entry('3', { ...contact, payload: { action: 'contact_deleted' } }),
        ],
        readPosition: '99999999999999999999',
      }),
      'sync',
      null,
    );
    const again = page({ entries: [entry('1')], readPosition: '7' });
    // The page was asked from another cursor than the stored "9", so it must change nothing. The
    // next one has the right cursor but brings a known entry and a lower read position, so it
    // reports no change either.
    expect(feed().apply('1', orgId, again, 'sync', 'other')).toBe(false);
    expect(feed().apply('1', orgId, again, 'sync', '9')).toBe(false);
    // Twenty digits are more than a JavaScript number holds exactly; it would come back as
    // 100000000000000000000. The position therefore has to be kept as text.
    expect(feed().state('1', orgId)?.read_position).toBe('99999999999999999999');
    const takenBack = page({ invalidations: [{ scope: 'contact', contactId: 'c', eventId: null }] });
    expect(feed().apply('1', orgId, takenBack, 'sync', '9')).toBe(true);
    const left = db.prepare('SELECT event_id FROM workspace_activity_cache').pluck();
    // Taking back the contact removes entry 2 but leaves entry 3, which tells that the contact was
    // deleted.
    expect(left.all()).toEqual(['1', '3']);
    feed().apply('1', orgId, page({ reset: true, entries: [entry('8')] }), 'sync', '9');
    expect(left.all()).toEqual(['8']);
    db.prepare("UPDATE workspace_activity_cache SET entry_json = 'damaged'").run();
    expect(feed().read('1', orgId)).toEqual({ entries: [], cursor: null, olderCursor: null, unreadCount: 0 });
    // Reading a damaged entry also clears the stored state, so the next sync starts without a
    // cursor.
    expect(feed().state('1', orgId)?.cursor).toBeNull();
  });

  it('is built anew when its read position is damaged', () => {
    const first = page({ entries: [entry('1'), entry('2')], readPosition: '1' });
    feed().apply('1', orgId, first, 'sync', null);
    db.prepare("UPDATE workspace_activity_cache_state SET read_position = 'damaged'").run();
    // This read is a step of the test as well: it drops the damaged state, so that the page below
    // can be applied as a first one, with no cursor.
    expect(ids()).toEqual([]);
    feed().apply('1', orgId, first, 'sync', null);
    expect(feed().read('1', orgId)).toMatchObject({
      entries: [{ unread: true }, { unread: false }],
      readPosition: '1',
    });
  });

  it('is asked for once at a time, and from the start when its cursor is refused', async () => {
    const request = vi.fn();
    const emitter = new SyncEventEmitter({ broadcastDbChanged: vi.fn(), broadcastSyncState: vi.fn() });
    const fetcher = new ActivityFetcher({ gql: { request }, database, emitter, clock });
    const run = (mode: 'sync' | 'older' | 'read') => fetcher.run('1', orgId, () => true, mode);
    // Nothing is stored yet, so there is no older page to ask for and nothing to mark as read.
    // Both calls end without a request.
    await Promise.all([run('older'), run('read')]);
    expect(request).not.toHaveBeenCalled();
    request.mockResolvedValueOnce({
      syncWorkspaceActivity: page({ entries: [entry('1')], olderCursor: '1' }),
    });
    request.mockResolvedValueOnce({ workspaceActivityHistory: page({ entries: [entry('0')] }) });
    // The second sync is dropped while the first one runs. The call for older entries waits, and
    // therefore already sends the cursors "9" and "1" that the first sync has stored.
    await Promise.all([run('sync'), run('sync'), run('older')]);
    expect(request.mock.calls.map(([, variables]) => variables)).toEqual([
      { orgId, cursor: null, beforeCursor: null },
      { orgId, cursor: '9', beforeCursor: '1' },
    ]);
    request.mockRejectedValueOnce(new Error('Invalid activity cursor: 9'));
    request.mockResolvedValueOnce({ syncWorkspaceActivity: page({ entries: [entry('5')], cursor: '5' }) });
    await run('sync');
    // The stored cursor was refused, so the second answer counts as a reset, and the entries "1"
    // and "0" from before are gone.
    expect(ids()).toEqual(['5']);
    request.mockReturnValue(new Promise(() => {}));
    // The expectation is attached before the clock moves, so that the rejection already has a
    // handler when it comes.
    const late = expect(run('sync')).rejects.toThrow('ACTIVITY_TIMEOUT');
    await clock.advance(10_000);
    await late;
  });
});
