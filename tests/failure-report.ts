/*
 * Builds the text that goes with a failed test: a picture of the page, what stands open and
 * focused in it, and the latest requests and log entries of the app. Picture and page are asked at
 * once, each with a time limit, and their errors become part of the text, so a page that hangs
 * still yields the rest. Requests and log are read last, without the page's help.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { SandboxApp } from '../sandbox/launch';

/** Where the pictures go; git ignores it, and window tests may write there. */
export const PICTURE_FOLDER = join(import.meta.dirname, '../dist/failed-tests');
/** A page that hangs answers nothing. */
const PATIENCE_MS = 5_000;
const LATEST = 15;
const LINE_LENGTH = 200;
/** The log tells of every request of the page and to the backend. */
const ROUTINE = /^(ipc|graphql)\.(start|success)$/;

interface SandboxWindow {
  sandbox: { pressRecord: readonly string[] };
}

/**
 * Keeps the newest: of 40 entries the last 15 remain, each cut to 200 characters.
 */
const lines = (title: string, entries: readonly string[]) =>
  [`${title}:`, ...entries.slice(-LATEST).map((entry) => `  ${entry.slice(0, LINE_LENGTH)}`)].join('\n');

/** What the program's window shows, and what has led there. Takes a picture under the given name. */
export async function describeWindow({ page, telegram, backend, logs }: SandboxApp, name: string) {
  // "plays and seeks: audio" becomes "plays and seeks audio.png": each run of other signs turns
  // into one space, so no slash or colon reaches the path.
  const path = join(
    PICTURE_FOLDER,
    `${name
      .replace(/[^\p{L}\p{N}]+/gu, ' ')
      .trim()
      .slice(0, 120)}.png`,
  );
  mkdirSync(PICTURE_FOLDER, { recursive: true });
  const picture = page.screenshot({ path, timeout: PATIENCE_MS }).then(
    () => path,
    (error: Error) => `none: ${error.message}`,
  );
  // Evaluating has no time limit of its own, so this promise ends the race. Without unref the
  // timer would keep the process alive.
  const silence = new Promise<string[]>((resolve) => {
    setTimeout(resolve, PATIENCE_MS, ['The page does not answer']).unref();
  });
  const shown = page.evaluate(describePage).catch((error: Error) => [error.message]);
  return [
    `Picture: ${await picture}`,
    ...(await Promise.race([shown, silence])),
    lines(
      'Requests to Telegram',
      telegram
        .requests()
        .filter(({ _ }) => !/File$/.test(_))
        .map(({ _, ...fields }) => `${_} ${JSON.stringify(fields)}`),
    ),
    lines(
      'Requests to the backend',
      backend
        .requests()
        .map(({ operationName, variables }) => `${operationName} ${JSON.stringify(variables)}`),
    ),
    lines(
      'Log',
      logs()
        .filter(({ message }) => !ROUTINE.test(message))
        .map(
          ({ timestamp, level, message, details = [] }) =>
            `${timestamp} ${level} ${message} ${JSON.stringify(details)}`,
        ),
    ),
  ].join('\n');
}

/** Runs in the page. */
function describePage(): string[] {
  // Nested here because just the source of describePage travels to the page; helpers of this
  // module do not exist there.
  const describe = (element: Element | null | undefined) => {
    if (!element) return 'nothing';
    const name = element.getAttribute('aria-label') || element.textContent?.replace(/\s+/g, ' ').trim();
    return `${element.getAttribute('role') ?? element.tagName.toLowerCase()} “${name?.slice(0, 150)}”`;
  };
  const layers = document.querySelectorAll('[role=dialog], [role=alertdialog], [role=menu], [role=listbox]');
  const notices = document.querySelectorAll('[role=status], [role=alert]');
  return [
    `Address: ${location.hash}, ${Math.round(performance.now())} ms after it was loaded`,
    ...[...layers].map((layer) => `Open: ${describe(layer)}`),
    ...[...notices].flatMap((notice) => (notice.textContent ? `Told: ${describe(notice)}` : [])),
    `Focus: ${describe(document.activeElement)}`,
    `Under the pointer: ${describe([...document.querySelectorAll(':hover')].at(-1))}`,
    'Presses and keys:',
    ...(window as unknown as SandboxWindow).sandbox.pressRecord.map((entry) => `  ${entry}`),
  ];
}
