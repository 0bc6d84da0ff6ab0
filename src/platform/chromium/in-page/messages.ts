import type { ShellPageEnd } from '../../page-end';
import type { Base64, createValueCodec, ValueCodec } from '../../values';

/** What the page's end reports to the main process without being asked. */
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

export interface MessageOptions {
  /** The browser's binding through which texts leave the page. */
  binding: string;
  /**
   * The name of the function through which texts arrive, and the secret word that only the main process
   * knows.
   */
  receiver: string;
  secret: string;
  /** The longest content that one message carries. */
  pieceLength: number;
}

/**
 * Opens the page's end of everything that passes between the halves. It shares the page's built-in objects, so a script
 * of the page can get hold of its channel: the main process trusts nothing that arrives on it.
 */
export function openMessages(
  options: MessageOptions,
  makeCodec: typeof createValueCodec,
): { shellPageEnd: ShellPageEnd; signal: (detail: PageSignal) => void } {
  const page = globalThis as unknown as Record<string, unknown>;
  const sendText = page[options.binding] as (text: string) => void;
  delete page[options.binding];

  const { stringify } = JSON;
  const { create, freeze, defineProperty } = Object;
  const { apply } = Reflect;
  const Later = Promise;
  const Failure = Error;
  const FileObject = File;
  const Picture = Blob;
  const { fromCharCode } = String;
  const { charCodeAt, slice } = '';
  const { push, splice } = Array.prototype as unknown as Record<string, (...args: never[]) => unknown>;
  const { subarray } = Uint8Array.prototype;
  const Bytes = Uint8Array;
  const { btoa: toBase64, atob: fromBase64, reportError: report } = globalThis;
  const DesktopNotification = globalThis.Notification;
  const ClipboardEntry = globalThis.ClipboardItem;
  const clipboard = navigator.clipboard;

  const add = <T>(list: T[], item: T) => apply(push!, list, [item]);

  // ------------------------------------------------------------------------------------------- what travels

  const CHARACTERS_AT_ONCE = 0x8000;
  const base64: Base64 = {
    encode(bytes) {
      let text = '';
      for (let i = 0; i < bytes.length; i += CHARACTERS_AT_ONCE) {
        text += apply(fromCharCode, null, apply(subarray, bytes, [i, i + CHARACTERS_AT_ONCE]) as never);
      }
      const encoded = toBase64(text);
      // The browser returns an empty text instead of one that would be too long.
      if (!encoded && text) throw new Failure('The content is too long');
      return encoded;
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
      // Never cut a surrogate pair: half a character would be lost.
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

  const shellPageEnd: ShellPageEnd = {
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
  };
  return { shellPageEnd, signal };
}
