import type { SandboxApp } from './launch';

const CRASH_SCREEN_TITLE = 'Zulvo ran into a problem';
const UNHANDLED_EVENT = /^(main|renderer)\.(unhandled_|process_gone|error_boundary)/;

/**
 * Watches a running program for what must never happen: an error that nobody handled in either half, a
 * violation of the content policy, a request that Telegram's library would misread, the crash screen. Returns
 * a function that lists what has happened so far.
 */
export function watchFaults(app: SandboxApp): () => Promise<string[]> {
  const heard: string[] = [];
  const earlierRecords = app.logs().length;
  const earlierShapeFaults = app.telegram.shapeFaults().length;
  app.page.on('pageerror', (error) => heard.push(error.stack ?? error.message));
  app.page.on('console', (message) => {
    if (message.text().includes('Content Security Policy')) heard.push(message.text());
  });
  return async () => {
    const logged = app
      .logs()
      .slice(earlierRecords)
      .filter(({ message }) => UNHANDLED_EVENT.test(message))
      .map(({ message, details }) => `${message} ${JSON.stringify(details)}`);
    const hasCrashed = !app.page.isClosed() && (await app.page.getByText(CRASH_SCREEN_TITLE).isVisible());
    const misshapen = app.telegram.shapeFaults().slice(earlierShapeFaults);
    return [...heard, ...misshapen, ...logged, ...(hasCrashed ? [CRASH_SCREEN_TITLE] : [])];
  };
}
