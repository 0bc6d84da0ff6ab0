/*
 * Asks each question in a browser window opened for it, by evaluating a function in the page and
 * waiting for the promise it returns. The path dialogs repeat their question, with a complaint,
 * until the typed path passes a check or the user gives up. A window closed early yields null,
 * which becomes the cancel button or no path.
 */
import { existsSync, statSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, isAbsolute, join, resolve } from 'node:path';
import type { MessageBoxOptions } from '../../shell';
import { type Question, type Reply, showQuestion } from '../in-page/question';
import type { BrowserPages } from '../pages';
import { SessionClosedError } from '../protocol';
import { cancelledButton, type DialogTool, pathTitles } from './tool';

const WIDTH = 460;
const HEIGHT = 260;

/** Small windows of our own, for desktops without a dialog tool. A path is asked for as text. */
export function createOwnDialogs(pages: BrowserPages): DialogTool {
  /** Null when the window was closed without a choice. */
  async function ask(question: Question): Promise<Reply | null> {
    const page = await pages.openPage();
    try {
      const { session, browser } = page;
      const { windowId } = await browser.connection.browser.send('Browser.getWindowForTarget', {
        targetId: page.targetId,
      });
      await browser.connection.browser.send('Browser.setWindowBounds', {
        windowId,
        bounds: { width: WIDTH, height: HEIGHT },
      });
      // Listens before the page is allowed to run on, or the load event could pass unheard.
      const loaded = new Promise<void>((resolve) => {
        session.on('Page.loadEventFired', () => resolve());
      });
      await session.send('Page.enable');
      await session.send('Runtime.runIfWaitingForDebugger');
      // Without the second promise, a window closed before it has loaded would leave this waiting
      // forever.
      await Promise.race([loaded, page.closed]);
      // The function travels as its source text, so `showQuestion` must not use anything from
      // outside its own body. The evaluation lasts until the user answers.
      const { result } = await session.send('Runtime.evaluate', {
        expression: `(${showQuestion})(${JSON.stringify(question)})`,
        awaitPromise: true,
        returnByValue: true,
      });
      return result.value as Reply;
    } catch (error) {
      if (error instanceof SessionClosedError) return null;
      throw error;
    } finally {
      page.close();
    }
  }

  async function askForPath(
    title: string,
    action: string,
    begin: string,
    complaint: (path: string) => string | null,
  ): Promise<string | null> {
    let detail: string | undefined;
    let text = begin;
    for (;;) {
      const reply = await ask({ title, message: title, detail, text, buttons: [action, 'Cancel'] });
      // Covers both Cancel, which is button 1, and a closed window, which has no reply.
      if (reply?.button !== 0) return null;
      // Kept for the next round, so that the user corrects the text instead of typing it again.
      text = reply.text;
      // With the home `/home/ada`, both `~/a.txt` and `a.txt` become `/home/ada/a.txt`, while
      // `/tmp/a.txt` stays. In `~bob/a.txt` the tilde is left as an ordinary character.
      const path = resolve(homedir(), text.replace(/^~(?=\/|$)/, homedir()));
      detail = complaint(path) ?? undefined;
      if (!detail) return path;
    }
  }

  return {
    maxButtons: Number.POSITIVE_INFINITY,
    async message(options: MessageBoxOptions) {
      const reply = await ask({ ...options, title: options.title ?? 'Zulvo' });
      return reply?.button ?? cancelledButton(options);
    },
    openFile: () =>
      askForPath(pathTitles.openFile, 'Open', `${homedir()}/`, (path) =>
        isFile(path) ? null : `There is no file ${path}`,
      ),
    openDirectory: () =>
      askForPath(pathTitles.openDirectory, 'Choose', homedir(), (path) =>
        isFolder(path) ? null : `There is no folder ${path}`,
      ),
    saveFile: ({ title = pathTitles.saveFile, defaultPath = '' }) =>
      askForPath(
        title,
        'Save',
        isAbsolute(defaultPath) ? defaultPath : join(homedir(), defaultPath),
        (path) => {
          // The folder is checked first, so a missing one is named as the cause. An existing file
          // is refused because this dialog has no question about replacing it.
          if (!isFolder(dirname(path))) return `There is no folder ${dirname(path)}`;
          return existsSync(path) ? `${path} exists already; choose another name` : null;
        },
      ),
  };
}

const isFile = (path: string) => statSync(path, { throwIfNoEntry: false })?.isFile() ?? false;
const isFolder = (path: string) => statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false;
