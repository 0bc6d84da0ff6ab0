import type { ShellPageEnd } from '../../page-end';
import { type Base64, createValueCodec, type ValueCodec } from '../../values';

/** What the page's end tells the main process on its own account. */
export type PageSignal =
  | { type: 'focus'; focused: boolean }
  | { type: 'visibility'; hidden: boolean }
  | { type: 'resized' }
  | { type: 'new-window'; url: string }
  | { type: 'notification'; id: number; event: 'click' | 'close' | 'failed' };

/**
 * The first line of every text that the page's end sends: its kind, a number to answer under, and a channel.
 * What follows is the content: encoded values, or a signal as JSON. The beginning of a long content goes ahead
 * in pieces.
 */
export type PageMessageKind = 'piece' | 'invoke' | 'send' | 'path' | 'memory' | 'signal';

/** What the main process delivers to the page's end; the key is the request's number or the channel. */
export type DeliveryKind = 'answer' | 'failure' | 'event' | 'file' | 'clipboard' | 'notification';

export interface PageScriptOptions {
  /** The browser's binding through which texts leave the page. */
  binding: string;
  /** The name of the function through which texts arrive, and the word that only the main process knows. */
  receiver: string;
  secret: string;
  /** The longest content that one message carries. */
  pieceLength: number;
  /** Own schemes that the page may fetch from, each with the address under which the browser can do so. */
  fetchable: Array<{ scheme: string; alias: string }>;
  /** Key presses that are kept from the page, as `keyName` spells them. */
  droppedKeys: string[];
  /** Key presses by which the browser would open its own windows and pages. */
  browserKeys: string[];
}

/**
 * The page's end of everything that passes between the halves. It is sent to the browser as text and runs in
 * every document before the document's own scripts, and uses nothing from outside its own body. It shares the
 * page's built-in objects, so a script of the page can get hold of its channel: the main process trusts nothing
 * that arrives on it.
 */
function installPageEnd(
  options: PageScriptOptions,
  makeCodec: typeof createValueCodec,
  runBridge: (shellPageEnd: ShellPageEnd) => void,
): void {
  const page = globalThis as unknown as Record<string, unknown>;
  const sendText = page[options.binding] as (text: string) => void;
  delete page[options.binding];

  const { stringify } = JSON;
  const { create, freeze, defineProperty } = Object;
  const { apply } = Reflect;
  const Later = Promise;
  const Failure = Error;
  const Address = URL;
  const FileObject = File;
  const Picture = Blob;
  const { fromCharCode } = String;
  const { charCodeAt, slice } = '';
  const { push, splice } = Array.prototype as unknown as Record<string, (...args: never[]) => unknown>;
  const { subarray } = Uint8Array.prototype;
  const Bytes = Uint8Array;
  const { btoa: toBase64, atob: fromBase64, reportError: report, document: content } = globalThis;
  const DesktopNotification = globalThis.Notification;
  const ClipboardEntry = globalThis.ClipboardItem;
  const clipboard = navigator.clipboard;
  const isTopFrame = window === window.top;

  const add = <T>(list: T[], item: T) => apply(push!, list, [item]);

  // ------------------------------------------------------------------------------------------- what travels

  const CHARACTERS_AT_ONCE = 0x8000;
  const base64: Base64 = {
    encode(bytes) {
      let text = '';
      for (let i = 0; i < bytes.length; i += CHARACTERS_AT_ONCE) {
        text += apply(fromCharCode, null, apply(subarray, bytes, [i, i + CHARACTERS_AT_ONCE]) as never);
      }
      return toBase64(text);
    },
    decode(text) {
      const binary = fromBase64(text);
      const bytes = new Bytes(binary.length);
      for (let i = 0; i < binary.length; i++) bytes[i] = apply(charCodeAt, binary, [i]);
      return bytes;
    },
  };
  const codec: ValueCodec = makeCodec(base64);

  type Waiting = { resolve(value: unknown): void; reject(error: Error): void };
  const waiting = create(null) as Record<number, Waiting | undefined>;
  const listeners = create(null) as Record<string, Array<(event: unknown, payload: unknown) => void>>;
  const files = create(null) as Record<number, File | undefined>;
  const begun = create(null) as Record<string, string | undefined>;
  const eventObject = freeze(create(null) as object);
  let lastId = 0;

  const cut = (text: string, start: number, end?: number) => apply(slice, text, [start, end]) as string;
  const post = (kind: PageMessageKind, id: number, channel: string, body: string) => {
    let start = 0;
    while (body.length - start > options.pieceLength) {
      let end = start + options.pieceLength;
      // Half of a character would arrive as none.
      if ((apply(charCodeAt, body, [end - 1]) & 0xfc00) === 0xd800) end++;
      sendText(`piece\n\n\n${cut(body, start, end)}`);
      start = end;
    }
    sendText(`${kind}\n${id}\n${channel}\n${cut(body, start)}`);
  };
  const signal = (detail: PageSignal) => post('signal', 0, '', stringify(detail));

  /** Fails, too, when the content cannot be made. */
  const request = (kind: PageMessageKind, channel: string, makeBody: (id: number) => string) =>
    new Later<unknown>((resolve, reject) => {
      const id = ++lastId;
      const body = makeBody(id);
      waiting[id] = { resolve, reject };
      post(kind, id, channel, body);
    });

  const receivers: Record<DeliveryKind, (key: string, text: string) => unknown> = {
    answer(key, text) {
      const request = waiting[+key];
      delete waiting[+key];
      request?.resolve(codec.decode(text));
    },
    failure(key, text) {
      const request = waiting[+key];
      delete waiting[+key];
      request?.reject(new Failure(codec.decode(text) as string));
    },
    event(channel, text) {
      const heard = listeners[channel];
      if (!heard) return;
      const payload = codec.decode(text);
      // A copy: a listener may remove itself or others.
      const now: typeof heard = [];
      for (let i = 0; i < heard.length; i++) add(now, heard[i]!);
      for (let i = 0; i < now.length; i++) {
        try {
          now[i]!(eventObject, payload);
        } catch (error) {
          report(error);
        }
      }
    },
    file(key) {
      const file = files[+key];
      delete files[+key];
      return file;
    },
    clipboard(_key, text) {
      const { png, text: words } = codec.decode(text) as { png?: Uint8Array; text?: string };
      if (png === undefined) return clipboard.writeText(words!);
      const picture = new Picture([png as Uint8Array<ArrayBuffer>], { type: 'image/png' });
      return clipboard.write([new ClipboardEntry({ 'image/png': picture })]);
    },
    notification(key, text) {
      const { title, body, silent, close } = codec.decode(text) as Record<string, never>;
      const id = +key;
      if (close) {
        shown[id]?.close();
        return;
      }
      const notification = new DesktopNotification(title!, { body, silent });
      shown[id] = notification;
      notification.onclick = () => signal({ type: 'notification', id, event: 'click' });
      notification.onerror = () => signal({ type: 'notification', id, event: 'failed' });
      notification.onclose = () => {
        delete shown[id];
        signal({ type: 'notification', id, event: 'close' });
      };
    },
  };
  const shown = create(null) as Record<number, Notification | undefined>;

  // The page can see this function but neither replace it nor use it: it does not know the word.
  defineProperty(page, options.receiver, {
    value: (secret: string, kind: DeliveryKind, key: string, piece: string, isLast: boolean): unknown => {
      if (secret !== options.secret) return undefined;
      const name = `${kind} ${key}`;
      const text = (begun[name] ?? '') + piece;
      if (!isLast) {
        begun[name] = text;
        return undefined;
      }
      delete begun[name];
      return receivers[kind](key, text);
    },
  });

  // The page shows notifications through the program, if at all.
  delete page.Notification;

  runBridge({
    invoke: (channel, ...args) => request('invoke', channel, () => codec.encode(args)),
    send: (channel, ...args) => post('send', 0, channel, codec.encode(args)),
    on(channel, listener) {
      const heard = listeners[channel] ?? [];
      listeners[channel] = heard;
      add(heard, listener);
    },
    removeListener(channel, listener) {
      const heard = listeners[channel] ?? [];
      for (let i = 0; i < heard.length; i++) {
        if (heard[i] !== listener) continue;
        apply(splice!, heard, [i, 1] as never);
        return;
      }
    },
    async pathForFile(file) {
      if (!(file instanceof FileObject)) return '';
      return (await request('path', '', (id) => {
        files[id] = file;
        return '';
      })) as string;
    },
    privateMemoryKb: () => request('memory', '', () => '') as Promise<number>,
  });

  // ----------------------------------------------------------------------------- what a browser would do

  const asText = (target: unknown) =>
    typeof target === 'string' ? target : target instanceof Address ? target.href : null;

  const { fetch } = globalThis;
  globalThis.fetch = (target, init) => {
    const url = asText(target);
    for (let i = 0; url !== null && i < options.fetchable.length; i++) {
      const { scheme, alias } = options.fetchable[i]!;
      if (url.startsWith(`${scheme}://`)) return fetch(alias + url.slice(scheme.length + 3), init);
    }
    return fetch(target, init);
  };

  globalThis.open = (url) => {
    signal({ type: 'new-window', url: new Address(url ?? 'about:blank', content.baseURI).href });
    return null;
  };

  // The browser would offer to open any other address in another program.
  const ownAddress = /^(?:file|https?|about|blob|data):/;
  navigation.addEventListener('navigate', (event) => {
    if (!ownAddress.test(event.destination.url ?? '')) event.preventDefault();
  });

  /** Acts on an event once the page has handled it, wherever the page stops it from travelling on. */
  const afterPage = (event: Event, act: () => void) => {
    const handled = new AbortController();
    const finish = () => {
      if (handled.signal.aborted) return;
      handled.abort();
      act();
    };
    // Added last, these run after the page's own listeners on each node.
    for (const node of event.composedPath()) {
      for (const capture of [true, false]) {
        const isLast = node === window && !capture;
        const look = (heard: Event) => heard === event && (isLast || event.cancelBubble) && finish();
        node.addEventListener(event.type, look, { capture, signal: handled.signal });
      }
    }
    event.stopImmediatePropagation = () => {
      Event.prototype.stopImmediatePropagation.call(event);
      finish();
    };
    setTimeout(() => handled.abort());
  };

  /** A click on a link that would open a window becomes a message; none is ever opened. */
  const catchNewWindow = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement && node.href !== '');
    if (!(link instanceof HTMLAnchorElement) || event.button === 2) return;
    const elsewhere = link.target !== '' && !['_self', '_top', '_parent'].includes(link.target);
    if (!elsewhere && event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey) return;
    afterPage(event, () => {
      if (event.defaultPrevented) return;
      event.preventDefault();
      signal({ type: 'new-window', url: link.href });
    });
  };
  addEventListener('click', catchNewWindow, true);
  addEventListener('auxclick', catchNewWindow, true);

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
      if (options.droppedKeys.includes(name)) {
        event.preventDefault();
        event.stopImmediatePropagation();
      } else if (options.browserKeys.includes(name)) {
        afterPage(event, () => event.preventDefault());
      }
    },
    true,
  );

  // The browser has a menu for everything; a program has one where there is text to edit.
  const textTypes = ['text', 'search', 'email', 'tel', 'url', 'password', 'number'];
  addEventListener(
    'contextmenu',
    (event) => {
      const [target] = event.composedPath();
      const isText =
        (target instanceof HTMLElement && target.isContentEditable) ||
        (target instanceof HTMLTextAreaElement && !target.disabled) ||
        (target instanceof HTMLInputElement && !target.disabled && textTypes.includes(target.type));
      if (!isText) afterPage(event, () => event.preventDefault());
    },
    true,
  );

  // A file dropped beside a place that takes it would be opened in the page's stead.
  const keepFileOut = (event: DragEvent) => {
    if (event.defaultPrevented) return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
  };
  addEventListener('dragover', keepFileOut);
  addEventListener('drop', keepFileOut);

  if (!isTopFrame) return;
  addEventListener('focus', () => signal({ type: 'focus', focused: true }));
  addEventListener('blur', () => signal({ type: 'focus', focused: false }));
  addEventListener('resize', () => signal({ type: 'resized' }));
  content.addEventListener('visibilitychange', () => signal({ type: 'visibility', hidden: content.hidden }));
  signal({ type: 'focus', focused: content.hasFocus() });
}

/** The script that a window's documents begin with. */
export function buildPageScript(options: PageScriptOptions, bridgeScript: string): string {
  // Some compilers wrap functions in a helper of this name, which does not travel with their text.
  return `(() => {
'use strict';
const __name = (value) => value;
(${installPageEnd})(${JSON.stringify(options)}, ${createValueCodec}, (shellPageEnd) => {
${bridgeScript}
});
})();`;
}
