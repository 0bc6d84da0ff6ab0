/*
 * Shows message boxes and path choosers by running JavaScript through `osascript` and reading what
 * it prints. A message box answers with the label of the pressed button, a chooser with a path.
 * Cancelling raises error -128, which the scripts turn into an empty answer; other errors end the
 * tool with a failing code and are thrown here.
 */
import { basename, dirname, isAbsolute } from 'node:path';
import type { FileFilter } from '../../shell';
import { runDialog } from '../run';
import { cancelledButton, type DialogTool } from './tool';

// The scripts are fixed; what they show comes as one JSON argument.

const messageScript = `
function run([json]) {
  const { title, message, detail, type, buttons, defaultButton } = JSON.parse(json);
  const app = Application.currentApplication();
  app.includeStandardAdditions = true;
  try {
    return app.displayDialog(detail ? message + '\\n\\n' + detail : message, {
      withTitle: title || '',
      buttons: buttons.slice().reverse(),
      defaultButton,
      withIcon: type === 'error' ? 'stop' : type === 'warning' ? 'caution' : 'note',
    }).buttonReturned;
  } catch (error) {
    if (error.errorNumber === -128) return '';
    throw error;
  }
}`;

/**
 * `types` is read only when a file is opened, so the other two kinds may leave it out.
 */
const pathScript = `
function run([json]) {
  const { kind, types, folder, name, title } = JSON.parse(json);
  const app = Application.currentApplication();
  app.includeStandardAdditions = true;
  const options = {};
  if (folder) options.defaultLocation = Path(folder);
  if (title) options.withPrompt = title;
  try {
    if (kind === 'directory') return app.chooseFolder(options).toString();
    if (kind === 'save') return app.chooseFileName(name ? { ...options, defaultName: name } : options).toString();
    return app.chooseFile(types.length > 0 ? { ...options, ofType: types } : options).toString();
  } catch (error) {
    if (error.errorNumber === -128) return '';
    throw error;
  }
}`;

/** The dialogs of macOS. */
export const macDialogs: DialogTool = {
  maxButtons: 3,
  async message(options) {
    // Passed as a label, not an index, because the script reverses the buttons: `['Delete',
    // 'Cancel']` is handed over as Cancel, Delete, and index 0 would then mean the wrong one.
    const defaultButton = options.buttons[options.defaultId ?? 0];
    const answer = await script(messageScript, { ...options, defaultButton });
    // Looked up in the caller's order, which the reversal does not affect; labels must differ, or
    // the first match wins.
    const chosen = options.buttons.indexOf(answer);
    return chosen >= 0 ? chosen : cancelledButton(options);
  },
  openFile: ({ filters }) => choosePath({ kind: 'file', types: fileTypes(filters) }),
  openDirectory: () => choosePath({ kind: 'directory' }),
  // `/tmp/a.txt` gives the folder `/tmp` and the name `a.txt`; a bare `a.txt` gives no folder, and
  // the chooser picks where to begin.
  saveFile: ({ title, defaultPath = '' }) =>
    choosePath({
      kind: 'save',
      title,
      name: basename(defaultPath),
      folder: isAbsolute(defaultPath) ? dirname(defaultPath) : '',
    }),
};

async function script(text: string, input: object): Promise<string> {
  const { code, output } = await runDialog('osascript', [
    '-l',
    'JavaScript',
    '-e',
    text,
    JSON.stringify(input),
  ]);
  if (code !== 0) throw new Error('The system could not show a dialog');
  // Removes just the newline that the tool adds, so one that belongs to a path survives.
  return output.replace(/\n$/, '');
}

const choosePath = async (input: object) => (await script(pathScript, input)) || null;

/** All types together: the system's chooser has no list to pick one from. */
function fileTypes(filters: FileFilter[] = []): string[] {
  // One `*` in any filter lifts the restriction for all: an empty list makes the script omit
  // `ofType`.
  const extensions = filters.flatMap((filter) => filter.extensions);
  return extensions.includes('*') ? [] : extensions;
}
