import type { afterPage } from './after-page';

export interface KeyOptions {
  /** Key presses that are kept from the page, as `keyName` spells them. */
  droppedKeys: string[];
  /** Key presses by which the browser would open its own windows and pages. */
  browserKeys: string[];
}

/** Keeps some key presses from the page, and others from the browser. */
export function filterKeys({ droppedKeys, browserKeys }: KeyOptions, afterPageHas: typeof afterPage): void {
  /** On a layout without Latin letters the browser takes a shortcut's letter from the key's place. */
  const keyName = ({ key, code, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent) => {
    const isShortcut = metaKey || (ctrlKey && !altKey); // Control with Alt types a character
    const name = isShortcut && /[^ -~]/.test(key) && code.startsWith('Key') ? code.slice(3) : key;
    return `${ctrlKey ? 'control+' : ''}${metaKey ? 'meta+' : ''}${altKey ? 'alt+' : ''}${shiftKey ? 'shift+' : ''}${name.toLowerCase()}`;
  };
  addEventListener(
    'keydown',
    (event) => {
      const name = keyName(event);
      if (droppedKeys.includes(name)) {
        event.preventDefault();
        event.stopImmediatePropagation();
      } else if (browserKeys.includes(name)) {
        afterPageHas(event, () => event.preventDefault());
      }
    },
    true,
  );
}
