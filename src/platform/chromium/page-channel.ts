import { randomBytes } from 'node:crypto';
import type { Protocol } from 'devtools-protocol';
import { errorMessage } from '../../shared/error-text';
import { logFailure } from '../../shared/log-record';
import type { MessageRouter } from '../message-router';
import type { ShellContents, ShellFrame } from '../shell';
import { nodeValues } from '../values';
import { CallBatcher } from './call-batcher';
import type { DeliveryKind, MessageOptions, PageMessageKind, PageSignal } from './in-page/messages';
import type { ProtocolSession } from './protocol';

/** Long texts travel in pieces: the browser's handling of one message grows faster than its length. */
const PIECE_LENGTH = 48 * 1024;
/** The browser keeps what a page writes to its console; it is emptied after so many lines. */
const CONSOLE_LINES = 200;

interface Context {
  uniqueId: string;
  frameId: string | null;
  /** What has arrived of a long message so far. */
  begun: string;
  /** The events on their way to it. */
  events: CallBatcher;
}

interface Frame {
  parentId: string | null;
  url: string;
}

export interface ChannelEnds {
  router: MessageRouter;
  onSignal(signal: PageSignal): void;
  /** The private memory of the page's process in KiB. */
  pageMemoryKb(): Promise<number>;
}

/**
 * The messages between the main process and one window's documents. Who sent one is taken from the browser's
 * records of its frames and scripts, never from what the sender says.
 */
export class PageChannel {
  /** What the page's script needs to know to take part. */
  readonly names: MessageOptions = {
    binding: `shellBinding${randomBytes(8).toString('hex')}`,
    receiver: `shellReceiver${randomBytes(8).toString('hex')}`,
    secret: randomBytes(16).toString('hex'),
    pieceLength: PIECE_LENGTH,
  };
  private readonly contexts = new Map<number, Context>();
  private readonly frames = new Map<string, Frame>();
  /** The paths that the browser has named for files which the page holds. */
  readonly givenFiles = new Set<string>();
  private consoleLines = 0;

  constructor(
    private readonly session: ProtocolSession,
    /** The top-level frame; the browser names it like its page. */
    private readonly mainFrameId: string,
    private readonly contents: ShellContents,
    private readonly ends: ChannelEnds,
  ) {
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const { isDefault, frameId } = context.auxData as { isDefault: boolean; frameId: string };
      const { id, uniqueId } = context;
      const events = new CallBatcher((script) => this.evaluate(uniqueId, script), PIECE_LENGTH);
      this.contexts.set(id, { uniqueId, frameId: isDefault ? frameId : null, begun: '', events });
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      this.contexts.delete(executionContextId);
    });
    session.on('Runtime.executionContextsCleared', () => this.contexts.clear());
    session.on('Page.frameAttached', ({ frameId, parentFrameId }) => {
      this.frames.set(frameId, { parentId: parentFrameId, url: '' });
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      this.frames.set(frame.id, { parentId: frame.parentId ?? null, url: frame.url });
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      const frame = this.frames.get(frameId);
      if (frame) frame.url = url;
    });
    session.on('Page.frameDetached', ({ frameId }) => this.frames.delete(frameId));
    session.on('Runtime.bindingCalled', (call) => {
      if (call.name !== this.names.binding) return;
      try {
        this.receive(call);
      } catch (error) {
        console.error('A malformed message of the page was dropped', error);
        logFailure('window.message_dropped', error);
      }
    });
    session.on('Runtime.consoleAPICalled', () => {
      if (++this.consoleLines % CONSOLE_LINES === 0) {
        session.send('Runtime.discardConsoleEntries').catch(() => {}); // the page is gone, and its console
      }
    });
  }

  async open(): Promise<void> {
    await Promise.all([
      this.session.send('Runtime.enable'),
      this.session.send('Runtime.addBinding', { name: this.names.binding }),
    ]);
  }

  /** The address of the page itself. */
  url(): string {
    return this.frames.get(this.mainFrameId)?.url ?? '';
  }

  /** Pushes a message to the page; a page that has not started yet, or is closing, does not receive it. */
  push(channel: string, payload: unknown): void {
    const context = this.mainContext();
    if (!context) return;
    for (const call of this.callsFor('event', channel, nodeValues.encode(payload))) context.events.add(call);
  }

  /** Has the page's end do something, and waits for it. */
  async command(kind: 'clipboard' | 'notification', key: string, content: unknown): Promise<void> {
    const context = this.mainContext();
    if (!context) throw new Error('The page is not there');
    const { exceptionDetails } = await this.deliver(context, kind, key, nodeValues.encode(content));
    if (exceptionDetails) {
      throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    }
  }

  private mainContext(): Context | null {
    for (const context of this.contexts.values()) if (context.frameId === this.mainFrameId) return context;
    return null;
  }

  /** Hands a text to the page's end, after every event that was pushed before it. */
  private async deliver(
    { uniqueId, events }: Context,
    kind: DeliveryKind,
    key: string,
    text: string,
  ): Promise<Protocol.Runtime.EvaluateResponse> {
    events.flush();
    const calls = this.callsFor(kind, key, text);
    const last = calls.pop()!;
    for (const call of calls) this.evaluate(uniqueId, call).catch(() => {}); // the last piece reports the failure
    return this.evaluate(uniqueId, last, kind === 'clipboard');
  }

  /** The calls that carry a text to the page's end, one for each piece. */
  private callsFor(kind: DeliveryKind, key: string, text: string): string[] {
    const { receiver, secret } = this.names;
    const call = (piece: string, isLast: boolean) =>
      `${receiver}("${secret}","${kind}",${JSON.stringify(key)},${quote(piece)},${isLast})`;
    const calls: string[] = [];
    let start = 0;
    while (text.length - start > PIECE_LENGTH) {
      const isPairCut = isHighSurrogate(text.charCodeAt(start + PIECE_LENGTH - 1));
      const end = start + PIECE_LENGTH + (isPairCut ? 1 : 0);
      calls.push(call(text.slice(start, end), false));
      start = end;
    }
    return [...calls, call(text.slice(start), true)];
  }

  private evaluate(
    uniqueContextId: string,
    expression: string,
    awaitPromise = false,
  ): Promise<Protocol.Runtime.EvaluateResponse> {
    return this.session.send('Runtime.evaluate', {
      expression,
      uniqueContextId,
      silent: true,
      awaitPromise,
      allowUnsafeEvalBlockedByCSP: false,
    });
  }

  // ------------------------------------------------------------------------------------------ from the page

  private receive({ payload, executionContextId }: Protocol.Runtime.BindingCalledEvent): void {
    const context = this.contexts.get(executionContextId);
    if (!context) return; // its document is gone
    const [kind, id, channel, bodyStart] = readHead(payload);
    const body = context.begun + payload.slice(bodyStart);
    context.begun = kind === 'piece' ? body : '';
    const event = { sender: this.contents, frame: this.describeFrame(context.frameId) };
    switch (kind) {
      case 'invoke':
        void this.answer(context, id, () =>
          this.ends.router.invoke(event, channel, nodeValues.decode(body) as unknown[]),
        );
        break;
      case 'send':
        this.ends.router.deliver(event, channel, nodeValues.decode(body) as unknown[]);
        break;
      case 'path':
        void this.answer(context, id, () => this.pathOfFile(context, id));
        break;
      case 'memory':
        void this.answer(context, id, () => this.ends.pageMemoryKb());
        break;
      case 'signal':
        this.ends.onSignal(JSON.parse(body) as PageSignal);
        break;
    }
  }

  private async answer(context: Context, id: string, work: () => Promise<unknown>): Promise<void> {
    let kind: DeliveryKind = 'answer';
    let text: string;
    try {
      text = nodeValues.encode(await work());
    } catch (error) {
      kind = 'failure';
      text = nodeValues.encode(errorMessage(error));
    }
    // Fails only when the document that asked is gone, and its caller with it.
    await this.deliver(context, kind, id, text).catch(() => {});
  }

  private describeFrame(frameId: string | null): ShellFrame | null {
    const frame = frameId === null ? undefined : this.frames.get(frameId);
    return frame ? { url: frame.url, parent: this.describeFrame(frame.parentId) } : null;
  }

  /** The browser alone knows where a file comes from; the page shows it the file. */
  private async pathOfFile(context: Context, id: string): Promise<string> {
    const { result } = await this.deliver(context, 'file', id, '');
    if (!result.objectId) return '';
    try {
      const { path } = await this.session.send('DOM.getFileInfo', { objectId: result.objectId });
      if (path) this.givenFiles.add(path);
      return path;
    } catch {
      return ''; // a file that a script made, or one out of a clipboard
    } finally {
      this.session.send('Runtime.releaseObject', { objectId: result.objectId }).catch(() => {}); // gone already
    }
  }
}

/**
 * An encoded value as a script's text. It holds no line breaks, and many double quotes: single ones around it
 * spare escaping those.
 */
const quote = (encoded: string) => `'${encoded.replace(/[\\']/g, '\\$&')}'`;

const isHighSurrogate = (code: number) => (code & 0xfc00) === 0xd800;

/** The parts of a message's first three lines, and where its content begins; long contents are not copied. */
function readHead(text: string): [kind: PageMessageKind, id: string, channel: string, bodyStart: number] {
  const first = text.indexOf('\n');
  const second = text.indexOf('\n', first + 1);
  const third = text.indexOf('\n', second + 1);
  return [
    text.slice(0, first) as PageMessageKind,
    text.slice(first + 1, second),
    text.slice(second + 1, third),
    third + 1,
  ];
}
