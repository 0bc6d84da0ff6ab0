import { spawn } from 'node:child_process';
import type { ShellClipboard } from '../shell';
import { hasCommand } from './run';
import type { ChromiumWindow } from './window';

type Tool = [command: string, args: string[]];

const powershell = (script: string): Tool => ['powershell.exe', ['-NoProfile', '-STA', '-Command', script]];

/** The tools that fill the clipboard from their input, when there is no page to do it. */
function tools(kind: 'text' | 'png'): Tool[] {
  switch (process.platform) {
    case 'darwin':
      return kind === 'text' ? [['pbcopy', []]] : [];
    case 'win32':
      return kind === 'text'
        ? [
            powershell(
              '[Console]::InputEncoding = [Text.Encoding]::UTF8; Set-Clipboard ([Console]::In.ReadToEnd())',
            ),
          ]
        : [];
    default: {
      const type = kind === 'png' ? ['-t', 'image/png'] : [];
      const wayland: Tool[] = process.env.WAYLAND_DISPLAY ? [['wl-copy', type]] : [];
      const x11: Tool[] = [['xclip', ['-selection', 'clipboard', ...type]]];
      return [
        ...wayland,
        ...x11,
        ...(kind === 'text' ? [['xsel', ['--input', '--clipboard']] as Tool] : []),
      ].filter(([command]) => hasCommand(command));
    }
  }
}

async function feed([command, args]: Tool, content: Uint8Array | string): Promise<void> {
  // Their output stays unread: some of them live on in the background to serve the clipboard.
  const child = spawn(command, args, { stdio: ['pipe', 'ignore', 'ignore'], windowsHide: true });
  child.stdin.on('error', () => {}); // the exit code reports the failure
  child.stdin.end(content);
  const code = await new Promise((resolve, reject) => {
    child.once('error', reject);
    child.once('exit', resolve);
  });
  if (code !== 0) throw new Error(`${command} could not fill the clipboard`);
}

/** The clipboard, through a window's page where there is one. */
export function createClipboard(anyWindow: () => ChromiumWindow | null): ShellClipboard {
  async function fillWithTool(kind: 'text' | 'png', content: Uint8Array | string): Promise<void> {
    const [tool] = tools(kind);
    if (!tool) throw new Error('The clipboard cannot be reached without a window');
    await feed(tool, content);
  }
  return {
    writeText: (text) => anyWindow()?.writeClipboard({ text }) ?? fillWithTool('text', text),
    writePng: (png) => anyWindow()?.writeClipboard({ png }) ?? fillWithTool('png', png),
  };
}
