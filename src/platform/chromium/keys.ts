import type { ShellKeyPress } from '../shell';

/** Every key that a rule may name, as the page spells them. */
const keys = [
  ...'abcdefghijklmnopqrstuvwxyz0123456789',
  ..."`-=[]\\;',./+_?",
  ...Array.from({ length: 24 }, (_, i) => `F${i + 1}`),
  ...['Enter', 'Escape', 'Tab', ' ', 'Backspace', 'Delete', 'Insert', 'Home', 'End', 'PageUp', 'PageDown'],
  ...['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight'],
  ...['BrowserBack', 'BrowserForward', 'BrowserRefresh', 'BrowserHome', 'BrowserSearch'],
];

const flags = [false, true];

const modifiers = flags.flatMap((control) =>
  flags.flatMap((meta) => flags.flatMap((alt) => flags.map((shift) => ({ control, meta, alt, shift })))),
);

/** A key press as text, the way the page's end spells it. */
const keyName = ({ key, control, meta, alt, shift }: ShellKeyPress) =>
  `${control ? 'control+' : ''}${meta ? 'meta+' : ''}${alt ? 'alt+' : ''}${shift ? 'shift+' : ''}${key.toLowerCase()}`;

/**
 * All key presses that a rule drops. The page cannot wait for the main process with every key, so the rule is
 * asked ahead for each one that a keyboard has.
 */
export function droppedKeys(drop: (key: ShellKeyPress) => boolean): string[] {
  return keys.flatMap((key) =>
    modifiers
      .map((held) => ({ key, ...held }))
      .filter(drop)
      .map(keyName),
  );
}

/** What a browser does on its own that a program's window does not: other windows, pages, its own tools. */
const browserCommands = [
  ...['n', 't', 'o', 's', 'p', 'u', 'j', 'h', 'd', 'l', 'k', 'e', 'f', 'g'],
  ...['shift+n', 'shift+t', 'shift+o', 'shift+d', 'shift+b', 'shift+a', 'shift+m', 'shift+delete'],
  ...['shift+p', 'shift+g'],
];

/** The key presses that the page gets, but on which the browser must not act. */
export function browserKeys(platform: NodeJS.Platform, developerTools: boolean): string[] {
  const command = platform === 'darwin' ? 'meta+' : 'control+';
  return [
    ...browserCommands.map((key) => command + key),
    ...['alt+arrowleft', 'alt+arrowright', 'alt+home', 'browserback', 'browserforward', 'browserhome'],
    ...['f1', 'f3', 'f6', 'f7', 'f10', 'shift+escape'],
    ...(developerTools ? [] : [`${command}shift+c`]),
  ];
}
