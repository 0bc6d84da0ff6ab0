/*
 * Builds two menus as plain lists of shell menu items and leaves it to the caller to show them.
 * Both builders take the platform as an argument and mix role items, whose label and behaviour
 * belong to the shell, with items that carry their own label. What a click in the edit menu does
 * comes in as callbacks, so the lists can be built and checked without a window.
 */
import type { ShellEditContext, ShellMenuItem, ShellMenuRole } from '../../platform/shell';

const MAX_SUGGESTIONS = 5;

const separator: ShellMenuItem = { kind: 'separator' };

function roles(...names: Array<ShellMenuRole | 'separator'>): ShellMenuItem[] {
  return names.map((name) => (name === 'separator' ? separator : { kind: 'role', role: name }));
}

/** The menu for a right click on editable content: corrections first, then the system's editing items. */
export function buildEditMenu(
  { misspelledWord, suggestions }: ShellEditContext,
  platform: NodeJS.Platform,
  actions: { replaceMisspelling(word: string): void; addToDictionary(word: string): void },
): ShellMenuItem[] {
  // A misspelled word without suggestions gives no corrections, and then neither the dictionary
  // item nor the separator appears. With six suggestions the group has seven entries: five words,
  // the dictionary item and the separator.
  const corrections: ShellMenuItem[] =
    misspelledWord && suggestions.length > 0
      ? [
          ...suggestions.slice(0, MAX_SUGGESTIONS).map(
            (word): ShellMenuItem => ({
              kind: 'item',
              label: word,
              click: () => actions.replaceMisspelling(word),
            }),
          ),
          {
            kind: 'item',
            label: `Add "${misspelledWord}" to Dictionary`,
            click: () => actions.addToDictionary(misspelledWord),
          },
          separator,
        ]
      : [];
  // The separator belongs to the macOS group itself, so on other platforms the menu ends with
  // `selectAll` and not with a loose line.
  const macItems: ShellMenuItem[] =
    platform === 'darwin'
      ? roles(
          'separator',
          'showSubstitutions',
          'toggleTextReplacement',
          'toggleSmartQuotes',
          'toggleSmartDashes',
        )
      : [];
  return [
    ...corrections,
    ...roles('undo', 'redo', 'separator', 'cut', 'copy', 'paste', 'pasteAndMatchStyle', 'delete'),
    ...roles('separator', 'selectAll'),
    ...macItems,
  ];
}

/** The application menu of an installed production program: nothing in it opens developer tools or reloads. */
export function buildApplicationMenu(platform: NodeJS.Platform): ShellMenuItem[] {
  // The View items are listed one by one, which is what keeps reloading and developer tools out of
  // that menu.
  return [
    ...(platform === 'darwin' ? roles('appMenu') : []),
    ...roles('fileMenu', 'editMenu'),
    {
      kind: 'submenu',
      label: 'View',
      items: roles('resetZoom', 'zoomIn', 'zoomOut', 'separator', 'togglefullscreen'),
    },
    ...roles('windowMenu'),
  ];
}
