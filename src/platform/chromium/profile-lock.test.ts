/*
 * Checks the profile lock across real processes: a small program that claims a folder is bundled
 * once, then forked as a rival to the claims made here. Its messages tell when it holds the folder
 * and when it hears of a later start.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { claimProfile } from './profile-lock';

let root: string;
let holder: string;

beforeAll(async () => {
  // Both tests use folders below this one, so a single removal clears them.
  root = mkdtempSync(join(tmpdir(), 'zulvo-lock-'));
  // Inside the project, where it finds the libraries.
  holder = join(process.cwd(), 'node_modules', '.cache', `holder-${process.pid}.mjs`);
  const source = join(root, 'holder.ts');
  writeFileSync(
    source,
    `import { claimProfile } from ${JSON.stringify(join(import.meta.dirname, 'profile-lock'))};
    const release = await claimProfile(process.argv[2]!, () => process.send!('second start'));
    process.send!(release ? 'holds' : 'refused');
    setInterval(() => {}, 1000);`,
  );
  // Packages stay external, so the bundle has to lie below node_modules for its imports to
  // resolve.
  await build({
    entryPoints: [source],
    outfile: holder,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
  });
});

afterAll(() => {
  rmSync(root, { recursive: true, force: true });
  rmSync(holder, { force: true });
});

test.each([
  ['a short path', 'profile'],
  ['a path too long for a socket in it', join('x'.repeat(90), 'profile')],
])(
  'one process holds a profile, hears of later starts, and leaves nothing behind when it is killed: %s',
  async (_name, name) => {
    const folder = join(root, name);
    // once() yields the array of event arguments, which is why toContain looks for the message in
    // it.
    const other = fork(holder, [folder]);
    expect(await once(other, 'message')).toContain('holds');

    // Listening starts before the claim, since the message may arrive while the claim is still
    // pending.
    const toldOther = once(other, 'message');
    expect(await claimProfile(folder, () => {})).toBeNull();
    expect(await toldOther).toContain('second start');

    // SIGKILL leaves the holder no chance to release anything, so the next claim must cope with
    // whatever remains.
    other.kill('SIGKILL');
    await once(other, 'exit');
    const heard = vi.fn();
    const release = await claimProfile(folder, heard);
    expect(release).not.toBeNull();
    // A second claim is refused even within one process, and it notifies the holder, which is this
    // process.
    expect(await claimProfile(folder, () => {})).toBeNull();
    await vi.waitFor(() => expect(heard).toHaveBeenCalledOnce());

    release!();
    const next = await claimProfile(folder, () => {});
    expect(next).not.toBeNull();
    next!();
  },
);

test('a damaged lock keeps nobody out', async () => {
  const folder = join(root, 'damaged');
  mkdirSync(folder);
  // These 700 bytes are no SQLite database, so the claim empties the file and tries again.
  writeFileSync(join(folder, 'instance.lock'), 'no lock'.repeat(100));
  const release = await claimProfile(folder, () => {});
  expect(release).not.toBeNull();
  expect(await claimProfile(folder, () => {})).toBeNull();
  release!();
});
