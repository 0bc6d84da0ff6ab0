/*
 * Shows message, open and save dialogs by running fixed PowerShell scripts that draw them with
 * Windows Forms. Each method packs its options into an object, which script() hands over as JSON
 * in an environment variable; the answer comes back as printed text. A button index or a path is
 * read from that text, and a dismissed dialog becomes the cancel button or null.
 */
import type { FileFilter } from '../../shell';
import { runDialog } from '../run';
import { cancelledButton, type DialogTool } from './tool';

/** The variable through which a fixed script gets what it shows, as JSON. */
const INPUT = 'ZULVO_DIALOG';

/**
 * With 'Stop' an error ends PowerShell with a nonzero code, which script() turns into an
 * exception. The UTF-8 setting keeps paths with other than ASCII characters intact on their way
 * back.
 */
const prelude = `
$ErrorActionPreference = 'Stop'
[Console]::OutputEncoding = [Text.Encoding]::UTF8
Add-Type -AssemblyName System.Windows.Forms, System.Drawing
[Windows.Forms.Application]::EnableVisualStyles()
$in = $env:${INPUT} | ConvertFrom-Json
`;

/**
 * Each button carries its index in Tag, because $i has moved on by the time of a click. The
 * handler runs in a scope of its own, so it needs $script: to reach the outer variable. Closing
 * the window by other means leaves -1.
 */
const messageScript = `${prelude}
$form = New-Object Windows.Forms.Form -Property @{
  Text = $in.title; StartPosition = 'CenterScreen'; FormBorderStyle = 'FixedDialog'; TopMost = $true
  MaximizeBox = $false; MinimizeBox = $false; AutoSize = $true; AutoSizeMode = 'GrowAndShrink'; Padding = 12
}
$rows = New-Object Windows.Forms.FlowLayoutPanel -Property @{ FlowDirection = 'TopDown'; AutoSize = $true }
$rows.Controls.Add((New-Object Windows.Forms.Label -Property @{
  Text = $in.text; AutoSize = $true; UseMnemonic = $false; MaximumSize = New-Object Drawing.Size(460, 0)
}))
$line = New-Object Windows.Forms.FlowLayoutPanel -Property @{ AutoSize = $true }
$script:chosen = -1
for ($i = 0; $i -lt $in.buttons.Count; $i++) {
  $button = New-Object Windows.Forms.Button -Property @{
    Text = $in.buttons[$i]; Tag = $i; AutoSize = $true; UseMnemonic = $false
  }
  $button.Add_Click({ $script:chosen = $this.Tag; $form.Close() })
  if ($i -eq $in.defaultId) { $form.AcceptButton = $button }
  $line.Controls.Add($button)
}
$rows.Controls.Add($line)
$form.Controls.Add($rows)
[void]$form.ShowDialog()
$script:chosen`;

/**
 * Prints nothing on cancel, which choosePath turns into null. The owner form is never shown
 * itself; being TopMost, it keeps the dialog above other windows.
 */
const pathScript = `${prelude}
switch ($in.kind) {
  'directory' { $dialog = New-Object Windows.Forms.FolderBrowserDialog }
  'save' { $dialog = New-Object Windows.Forms.SaveFileDialog -Property @{ FileName = $in.defaultPath; Filter = $in.filter; Title = $in.title } }
  default { $dialog = New-Object Windows.Forms.OpenFileDialog -Property @{ Filter = $in.filter } }
}
$owner = New-Object Windows.Forms.Form -Property @{ TopMost = $true }
if ($dialog.ShowDialog($owner) -eq 'OK') {
  if ($in.kind -eq 'directory') { $dialog.SelectedPath } else { $dialog.FileName }
}`;

/** The dialogs of Windows. */
export const windowsDialogs: DialogTool = {
  maxButtons: Number.POSITIVE_INFINITY,
  async message(options) {
    const { title = '', message, detail, buttons, defaultId = 0 } = options;
    const text = detail ? `${message}\r\n\r\n${detail}` : message;
    const chosen = Number(await script(messageScript, { title, text, buttons, defaultId }));
    return chosen >= 0 ? chosen : cancelledButton(options);
  },
  openFile: ({ filters }) => choosePath({ kind: 'file', filter: filterText(filters) }),
  openDirectory: () => choosePath({ kind: 'directory' }),
  saveFile: ({ title = '', defaultPath = '', filters }) =>
    choosePath({ kind: 'save', title, defaultPath, filter: filterText(filters) }),
};

async function script(text: string, input: object): Promise<string> {
  // The Windows Forms file dialogs need a single-threaded apartment, hence -STA. As the input
  // stays out of the command text, a quote or $ in a title is never read as PowerShell.
  const { code, output } = await runDialog('powershell.exe', ['-NoProfile', '-STA', '-Command', text], {
    env: { ...process.env, [INPUT]: JSON.stringify(input) },
  });
  if (code !== 0) throw new Error('The system could not show a dialog');
  return output.trim();
}

const choosePath = async (input: object) => (await script(pathScript, input)) || null;

/**
 * Images with png and jpg become "Images|*.png;*.jpg"; further filters follow after another "|".
 * No filters give an empty text.
 */
const filterText = (filters: FileFilter[] = []) =>
  filters
    .map(({ name, extensions }) => `${name}|${extensions.map((extension) => `*.${extension}`).join(';')}`)
    .join('|');
