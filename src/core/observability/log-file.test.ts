/*
 * Tests the log file on a real temporary folder: which lines are written and how, how full files
 * move through the numbered archives, and how writing survives a disk that refuses. Each test has
 * its own profile folder, removed afterwards. Files are closed before they are read back.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { LogFile, mainLogPath, rotateLogArchives } from './log-file';

let profile: string;
let path: string;
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'zulvo-log-'));
  path = mainLogPath(profile);
});
afterEach(() => rmSync(profile, { recursive: true }));

const files = () => readdirSync(dirname(path)).sort();
const archive = (place: number) => join(dirname(path), `main.${place}.log`);

it('writes a line a record, and only those of its level', () => {
  const file = new LogFile(path, 'info');
  file.write('debug', '{"n":1}');
  file.write('info', '{"n":2}');
  file.write('error', '{"n":3}');
  file.close();
  const lines = readFileSync(path, 'utf8').split('\n');
  // Cuts off what precedes the record's first brace. The empty last element shows that the final
  // line ends with a line break.
  expect(lines.map((line) => line.slice(line.indexOf('{')))).toEqual(['{"n":2}', '{"n":3}', '']);
  expect(lines[0]).toMatch(/^[^{]{1,256}\{/);
  // Neither the group nor others may have any permission on the file.
  expect(statSync(path).mode & 0o077).toBe(0);
});

it('keeps five archives of about 5 MB, the newest first', () => {
  const file = new LogFile(path, 'info');
  const megabyte = 'x'.repeat(1_048_576);
  // Each run writes five lines of a little over 1 MiB, enough to fill one file. After the eighth
  // run's line `main.log` holds run 8 and the archives hold 7 down to 3; runs 1 and 2 have dropped
  // out.
  for (let run = 1; run <= 7; run++) {
    for (let n = 0; n < 5; n++) file.write('info', `{"run":${run}} ${megabyte}`);
  }
  file.write('info', '{"run":8}');
  file.close();
  expect(files()).toEqual(['main.1.log', 'main.2.log', 'main.3.log', 'main.4.log', 'main.5.log', 'main.log']);
  const runOf = (log: string) => /"run":(\d)/.exec(readFileSync(log, 'utf8').slice(0, 200))?.[1];
  expect([path, archive(1), archive(5)].map(runOf)).toEqual(['8', '7', '3']);
});

it('leaves an old last archive until there is one to take its place', () => {
  // Opening a log file creates its folder, which the direct write below needs.
  new LogFile(path, 'info').close();
  writeFileSync(archive(5), 'old');
  // Place 4 is empty, so nothing moves up to replace the file in place 5.
  rotateLogArchives(path, 5);
  expect(existsSync(archive(5))).toBe(true);
  writeFileSync(archive(4), 'newer');
  rotateLogArchives(path, 5);
  expect(readFileSync(archive(5), 'utf8')).toBe('newer');
});

it('never disturbs the program when the disk refuses a line, and goes on when it no longer does', () => {
  const file = new LogFile(path, 'info');
  rmSync(dirname(path), { recursive: true });
  file.write('info', '{"lost":true}');
  // A second instance brings the folder back; the first one is not reopened and has to recover by
  // itself at its next write.
  new LogFile(path, 'info').close();
  file.write('info', '{"lost":false}');
  file.close();
  expect(readFileSync(path, 'utf8')).toContain('{"lost":false}');
});
