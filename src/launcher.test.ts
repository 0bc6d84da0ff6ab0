/*
 * Starts the launcher with a main program that fails, and checks the log entry, the dialog and the
 * clipboard. A scripted shell replaces the desktop, and its ended value shows when the launcher is
 * done.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createScriptedShell, type ScriptedShell } from './platform/scripted';

let shell: ScriptedShell;
vi.mock('./platform/chromium', () => ({ createChromiumShell: () => shell }));
vi.mock('./main', () => ({ main: () => Promise.reject(new Error('a file is missing')) }));

const ownArguments = process.argv;
beforeEach(() => {
  // The launcher runs when it is imported, so each case needs it loaded anew.
  vi.resetModules();
  shell = createScriptedShell();
});
afterEach(() => {
  process.argv = ownArguments;
  shell.dispose();
});

it.each([
  { outcome: 'copies the details', dialogs: 1, copied: true },
  { outcome: 'quits where there is no clipboard', noClipboard: true, dialogs: 1 },
  { outcome: 'asks nothing during an installation', argument: '--squirrel-install', dialogs: 0 },
])('a program that does not load writes down why, and $outcome', async (test) => {
  process.argv = [...ownArguments, test.argument ?? ''];
  if (test.noClipboard) shell.clipboard.writeText = () => Promise.reject(new Error('no clipboard'));
  // Button 0 is the one that copies the details.
  shell.dialogs.next({ button: 0 });
  await import('./launcher');
  // The import does not wait for the launcher's work, so the checks wait for the program to end.
  await vi.waitFor(() => expect(shell.app.ended).not.toBeNull());

  const report = readFileSync(join(shell.app.getPath('logs'), 'startup-failure.log'), 'utf8');
  const [, entry] = /^\[\d{4}-\d\d-\d\dT[\d:.]+Z\] ([\s\S]+)\n\n$/.exec(report) ?? [];
  expect(entry).toMatch(/^Zulvo [\d.]+ \(beta, linux\/x64\) failed to start:\nError: a file is missing\n/);
  expect(shell.dialogs.shown).toHaveLength(test.dialogs);
  expect(shell.clipboard.text).toBe(test.copied ? entry : null);
});
