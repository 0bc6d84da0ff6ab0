import type { MessageBoxOptions, ShellDialogs } from '../../shell';
import { hasCommand } from '../run';
import { kdialogDialogs } from './kdialog';
import { macDialogs } from './mac';
import { windowsDialogs } from './windows';
import { zenityDialogs } from './zenity';

/** What a desktop's dialog tool can show. */
export interface DialogTool extends Omit<ShellDialogs, 'error'> {
  /** The largest number of buttons in a message box. */
  maxButtons: number;
}

/** The index for a box that was closed without a choice. */
export const cancelledButton = ({ cancelId, buttons }: MessageBoxOptions) => cancelId ?? buttons.length - 1;

/** What the path dialogs are called where the program gives them no title of their own. */
export const pathTitles = { openFile: 'Open a file', openDirectory: 'Choose a folder', saveFile: 'Save as' };

/** The dialog tool of this desktop; null when it has none. */
function findDialogTool(): DialogTool | null {
  switch (process.platform) {
    case 'darwin':
      return macDialogs;
    case 'win32':
      return windowsDialogs;
    default: {
      const tools: Array<[string, DialogTool]> = [
        ['zenity', zenityDialogs],
        ['kdialog', kdialogDialogs],
      ];
      const isKde = process.env.XDG_CURRENT_DESKTOP?.includes('KDE') ?? false;
      if (isKde) tools.reverse();
      return tools.find(([command]) => hasCommand(command))?.[1] ?? null;
    }
  }
}

/** Dialogs of the desktop where it has them, and small windows of our own for the rest. */
export function createDialogs(own: DialogTool): ShellDialogs {
  const tool = findDialogTool() ?? own;
  const message = (options: MessageBoxOptions) =>
    (options.buttons.length <= tool.maxButtons ? tool : own).message(options);
  return {
    message,
    async error(title, text) {
      await message({ type: 'error', title, message: text, buttons: ['OK'] });
    },
    openFile: (options) => tool.openFile(options),
    openDirectory: () => tool.openDirectory(),
    saveFile: (options) => tool.saveFile(options),
  };
}
