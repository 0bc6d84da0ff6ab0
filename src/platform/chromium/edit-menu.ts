import { randomBytes } from 'node:crypto';
import type { Protocol } from 'devtools-protocol';
import type { ShellMenuItem, ShellMenuRole } from '../shell';
import { type EditMenuEntry, showEditMenu } from './in-page/menus';
import { selfContained } from './in-page/page-script';
import type { ProtocolSession } from './protocol';

interface EditCommand {
  label: string;
  /** As the browser's editor knows it. */
  name: string;
  needsSelection?: true;
  /** The letter that does the same with Ctrl, or Command. Pages hear of it, since some keep a history of their own. */
  shortcut?: string;
}

const commands: Partial<Record<ShellMenuRole, EditCommand>> = {
  undo: { label: 'Undo', name: 'Undo', shortcut: 'Z' },
  redo: { label: 'Redo', name: 'Redo', shortcut: 'Y' },
  cut: { label: 'Cut', name: 'Cut', needsSelection: true },
  copy: { label: 'Copy', name: 'Copy', needsSelection: true },
  paste: { label: 'Paste', name: 'Paste' },
  pasteAndMatchStyle: { label: 'Paste and Match Style', name: 'PasteAndMatchStyle' },
  delete: { label: 'Delete', name: 'Delete', needsSelection: true },
  selectAll: { label: 'Select All', name: 'SelectAll' },
};

const WORLD = 'edit-menu';
const CONTROL = 2;
const COMMAND = 4;

/**
 * Makes a window's documents show the menu on their text fields, and runs the chosen item. Unknown roles are
 * left out.
 */
export async function installEditMenu(session: ProtocolSession, items: ShellMenuItem[]): Promise<void> {
  const known = items.flatMap((item) => {
    if (item.kind === 'separator') return [null];
    const command = item.kind === 'role' && commands[item.role];
    return command ? [command] : [];
  });
  const entries = known.map(
    (command): EditMenuEntry =>
      command && { label: command.label, needsSelection: command.needsSelection ?? false },
  );
  const binding = `editMenu${randomBytes(8).toString('hex')}`;
  session.on('Runtime.bindingCalled', ({ name, payload }) => {
    const command = name === binding && known[Number(payload)];
    if (!command) return;
    // Sent as if the user had pressed a key: a page may not paste by itself.
    session.send('Input.dispatchKeyEvent', keyPress(command)).catch(() => {}); // closed meanwhile
  });
  await Promise.all([
    session.send('Runtime.addBinding', { name: binding, executionContextName: WORLD }),
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: selfContained(`(${showEditMenu})('${binding}', ${JSON.stringify(entries)});`),
      worldName: WORLD,
    }),
  ]);
}

function keyPress({ name, shortcut }: EditCommand): Protocol.Input.DispatchKeyEventRequest {
  const letter = shortcut && {
    key: shortcut.toLowerCase(),
    code: `Key${shortcut}`,
    windowsVirtualKeyCode: shortcut.charCodeAt(0),
    modifiers: process.platform === 'darwin' ? COMMAND : CONTROL,
  };
  return { type: 'rawKeyDown', commands: [name], ...letter };
}
