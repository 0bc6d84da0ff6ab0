import type { AnswerOf, InvokeChannel, PayloadOf } from '../core/bridge/contract';
import { type ChannelRegistry, summarizeIpcArgs } from '../core/ipc';
import type { Undo } from '../platform/shell';
import { undoAll } from '../shared/undo';

export type Handlers = {
  [C in InvokeChannel]?: (payload: PayloadOf<C>) => AnswerOf<C> | Promise<AnswerOf<C>>;
};

/** Registers a table of handlers; the log shows the keys of their payloads. Returns a function that unregisters them. */
export function serve(registry: ChannelRegistry, handlers: Handlers): Undo {
  const undos = Object.entries(handlers).map(([channel, handler]) =>
    registry.registerIpcHandler(
      channel as InvokeChannel,
      (_event, payload) => (handler as (payload: unknown) => never)(payload),
      { summarizeArgs: summarizeIpcArgs },
    ),
  );
  return undoAll(undos);
}

/** Wraps a command so that its failure is written to the console after the line, and then rethrown unchanged. */
export function reported<Request, Answer>(
  line: string,
  command: (request: Request) => Promise<Answer>,
): (request: Request) => Promise<Answer> {
  return async (request) => {
    try {
      return await command(request);
    } catch (error) {
      console.error(line, error);
      throw error;
    }
  };
}
