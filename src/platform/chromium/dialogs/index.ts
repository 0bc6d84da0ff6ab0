import type { MessageBoxOptions, ShellDialogs } from '../../shell';
import { hasCommand } from '../run';
import { kdialogDialogs } from './kdialog';
import { macDialogs } from './mac';
import type { DialogTool } from './tool';
import { windowsDialogs } from './windows';
import { zenityDialogs } from './zenity';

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
