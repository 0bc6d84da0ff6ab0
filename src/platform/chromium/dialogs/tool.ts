import type { MessageBoxOptions, ShellDialogs } from '../../shell';

/** What a desktop's dialog tool can show. */
export interface DialogTool extends Omit<ShellDialogs, 'error'> {
  /** The largest number of buttons in a message box. */
  maxButtons: number;
}

/** The index for a box that was closed without a choice. */
export const cancelledButton = ({ cancelId, buttons }: MessageBoxOptions) => cancelId ?? buttons.length - 1;

/** What the path dialogs are called where the program gives them no title of their own. */
export const pathTitles = { openFile: 'Open a file', openDirectory: 'Choose a folder', saveFile: 'Save as' };
