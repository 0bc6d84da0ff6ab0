import { createHash } from 'node:crypto';
import { codedError } from '../../shared/coded-error';
import { Epoch } from '../../shared/concurrency';

/** Finished commands whose outcome a repeated request still gets. */
const KEPT_COMMANDS = 100;
const MAX_REQUEST_ID_LENGTH = 128; // UTF-16 code units

interface Command {
  /** The canonical text of its input. */
  input: string;
  outcome: Promise<unknown>;
  done: boolean;
}

/** Fails with ACCOUNT_CHANGED once the registry was reset after the command began. */
export type AssertCurrent = () => void;

/**
 * Runs each of the page's commands once, however often the page asks for it: whoever repeats a request id gets the
 * outcome of the first request, be it a result or a failure.
 */
export class IdempotentCommandRegistry {
  private readonly epoch = new Epoch();
  /** By request id, oldest first. */
  private readonly commands = new Map<string, Command>();
  /** Ids whose outcome is forgotten: running them again could do a thing twice. */
  private readonly expiredIds = new Set<string>();

  /**
   * Starts the task, never within this call, or joins the command of the same id. Throws at once for an id that is
   * invalid, that belongs to another input, or whose outcome is forgotten.
   */
  run<Result>(
    requestId: unknown,
    input: unknown,
    task: (assertCurrent: AssertCurrent) => Result | Promise<Result>,
  ): Promise<Result> {
    if (typeof requestId !== 'string' || requestId === '' || requestId.length > MAX_REQUEST_ID_LENGTH) {
      throw codedError('INVALID_REQUEST_ID');
    }
    if (this.expiredIds.has(requestId)) throw codedError('REQUEST_RESULT_EXPIRED');
    const text = canonicalInput(input);
    const known = this.commands.get(requestId);
    if (known && known.input !== text) throw codedError('REQUEST_ID_REUSED');
    if (known) return known.outcome as Promise<Result>;

    const assertCurrent = this.epoch.guard(() => codedError('ACCOUNT_CHANGED'));
    const outcome = Promise.resolve().then(async () => {
      assertCurrent();
      const result = await task(assertCurrent);
      assertCurrent();
      return result;
    });
    const command: Command = { input: text, outcome, done: false };
    this.commands.set(requestId, command);
    const settle = () => {
      command.done = true;
      this.forgetOldest();
    };
    outcome.then(settle, settle);
    return outcome;
  }

  /** Makes running commands fail with ACCOUNT_CHANGED, and forgets all request ids. */
  reset(): void {
    this.epoch.raise();
    this.commands.clear();
    this.expiredIds.clear();
  }

  private forgetOldest(): void {
    for (const [requestId, { done }] of this.commands) {
      if (this.commands.size <= KEPT_COMMANDS) return;
      if (!done) continue;
      this.commands.delete(requestId);
      this.expiredIds.add(requestId);
    }
  }
}

/** The input as text, with a digest in place of every run of bytes, so that uploads are compared but not kept. */
function canonicalInput(input: unknown): string {
  return (
    JSON.stringify(input, function (this: Record<string, unknown>, key, value) {
      const bytes = asBytes(this[key]); // not `value`: a Buffer has turned itself into a list of numbers there
      return bytes ? { binarySha256: createHash('sha256').update(bytes).digest('hex') } : value;
    }) ?? 'null'
  );
}

function asBytes(value: unknown): Uint8Array | null {
  if (value instanceof ArrayBuffer) return new Uint8Array(value);
  return ArrayBuffer.isView(value) ? new Uint8Array(value.buffer, value.byteOffset, value.byteLength) : null;
}
