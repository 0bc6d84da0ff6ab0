import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';
import type { FileFilter, MessageBoxOptions } from '../../shell';
import { runDialog } from '../run';
import { cancelledButton, type DialogTool, pathTitles } from './tool';

/** Exit codes of a box with "yes", "no" and "cancel" buttons, which carry our labels. */
const YES = 0;
const NO = 1;

/** The dialogs of KDE. */
export const kdialogDialogs: DialogTool = {
  maxButtons: 3,
  async message(options) {
    const { buttons } = options;
    const { code } = await runDialog('kdialog', messageArguments(options));
    if (buttons.length === 1) return 0;
    if (code === YES) return 0;
    // Closing the box gives the same exit code as the last button, so the two cannot be told apart.
    const chosen = code === NO ? 1 : 2;
    return chosen < buttons.length ? chosen : cancelledButton(options);
  },
  openFile: ({ filters }) =>
    choosePath(pathTitles.openFile, ['--getopenfilename', homedir(), ...filterArgument(filters)]),
  openDirectory: () => choosePath(pathTitles.openDirectory, ['--getexistingdirectory', homedir()]),
  saveFile: ({ title = pathTitles.saveFile, defaultPath = '', filters }) =>
    choosePath(title, [
      '--getsavefilename',
      isAbsolute(defaultPath) ? defaultPath : join(homedir(), defaultPath),
      ...filterArgument(filters),
    ]),
};

export function messageArguments({ type, title, message, detail, buttons }: MessageBoxOptions): string[] {
  const text = richText(detail ? `${message}\n\n${detail}` : message);
  const [first = 'OK', second, third] = buttons;
  const titled = ['--title', title ?? ''];
  if (second === undefined) {
    return [...titled, type === 'error' ? '--error' : '--msgbox', text, '--ok-label', first];
  }
  const kind = type === 'warning' || type === 'error' ? '--warningyesno' : '--yesno';
  const labels = ['--yes-label', first, '--no-label', second];
  return third === undefined
    ? [...titled, kind, text, ...labels]
    : [...titled, `${kind}cancel`, text, ...labels, '--cancel-label', third];
}

/** The tool guesses whether a text is markup, so it always gets markup. */
const richText = (text: string) =>
  `<qt>${text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('\n', '<br>')}</qt>`;

async function choosePath(title: string, args: string[]): Promise<string | null> {
  const { code, output } = await runDialog('kdialog', ['--title', title, ...args]);
  return code === 0 ? output.replace(/\n$/, '') : null;
}

function filterArgument(filters: FileFilter[] = []): string[] {
  const lines = filters.map(({ name, extensions }) => {
    const patterns = extensions.map((extension) => (extension === '*' ? '*' : `*.${extension}`));
    return `${name} (${patterns.join(' ')})`;
  });
  return lines.length > 0 ? [lines.join('\n')] : [];
}
