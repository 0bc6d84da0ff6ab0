/*
 * Shows dialogs by running the zenity command, with options turned into arguments and the answer
 * read from its output. File choices depend on the exit code, while messages are matched by the
 * printed button label.
 */
import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';
import type { FileFilter, MessageBoxOptions } from '../../shell';
import { runDialog } from '../run';
import { cancelledButton, type DialogTool, pathTitles } from './tool';

/** The dialogs of GNOME and its relatives. Every text is one argument; none is read as markup. */
export const zenityDialogs: DialogTool = {
  maxButtons: Number.POSITIVE_INFINITY,
  async message(options) {
    // The exit code is ignored: zenity reports an extra button by printing its label, not by a
    // code for success.
    const { output } = await runDialog('zenity', messageArguments(options));
    // Looking up the label gives the caller's index, whatever order the buttons were shown in. Of
    // two equal labels the first wins.
    const chosen = options.buttons.indexOf(output.replace(/\n$/, ''));
    return chosen >= 0 ? chosen : cancelledButton(options);
  },
  openFile: ({ filters }) => choosePath(pathTitles.openFile, filterArguments(filters)),
  openDirectory: () => choosePath(pathTitles.openDirectory, ['--directory']),
  // A relative defaultPath is placed in the home folder: "a.zip" becomes "/home/ada/a.zip" for a
  // home of /home/ada.
  saveFile: ({ title = pathTitles.saveFile, defaultPath, filters }) =>
    choosePath(title, [
      '--save',
      '--confirm-overwrite',
      ...(defaultPath
        ? [`--filename=${isAbsolute(defaultPath) ? defaultPath : join(homedir(), defaultPath)}`]
        : []),
      ...filterArguments(filters),
    ]),
};

/**
 * Buttons Cancel and OK with a defaultId of 1 are passed as OK, Cancel. --switch leaves out
 * zenity's own buttons, so only these appear.
 */
export function messageArguments(options: MessageBoxOptions): string[] {
  const { type, title, message, detail, buttons, defaultId = 0 } = options;
  // The tool gives the focus to the button that comes first.
  const ordered = [buttons[defaultId], ...buttons.filter((_button, index) => index !== defaultId)];
  return [
    '--question',
    '--switch',
    '--no-markup',
    `--icon-name=dialog-${type === 'info' ? 'information' : type}`,
    `--title=${title ?? ''}`,
    `--text=${detail ? `${message}\n\n${detail}` : message}`,
    '--width=420',
    ...ordered.map((button) => `--extra-button=${button}`),
  ];
}

async function choosePath(title: string, args: string[]): Promise<string | null> {
  const { code, output } = await runDialog('zenity', ['--file-selection', `--title=${title}`, ...args]);
  return code === 0 ? output.replace(/\n$/, '') : null;
}

/**
 * The extension "*" becomes the pattern "*", since "*.*" would miss names without a dot.
 */
const filterArguments = (filters: FileFilter[] = []) =>
  filters.map(
    ({ name, extensions }) =>
      `--file-filter=${name} | ${extensions.map((extension) => `*${extension === '*' ? '' : `.${extension}`}`).join(' ')}`,
  );
