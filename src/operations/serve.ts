import type { AnswerOf, InvokeChannel, PayloadOf } from '../core/bridge/contract';
import { type ChannelRegistry, summarizeIpcArgs } from '../core/ipc';
import type { Undo } from '../platform/shell';
import { errorMessage } from '../shared/error-text';
import { undoAll } from '../shared/undo';
import { failureText } from './failure-text';

export type Handlers = {
  [C in InvokeChannel]?: (payload: PayloadOf<C>) => AnswerOf<C> | Promise<AnswerOf<C>>;
};

/** The page shows the message of a failure as it is, so technical messages are replaced here. */
function withUserMessage(handle: () => unknown): unknown {
  const rethrow = (error: unknown) => {
    const text = failureText(error);
    throw text === errorMessage(error) ? error : new Error(text, { cause: error });
  };
  const answer = handle();
  return answer instanceof Promise ? answer.catch(rethrow) : answer;
}

/** Registers a table of handlers; the log shows the keys of their payloads. Returns a function that unregisters them. */
export function serve(registry: ChannelRegistry, handlers: Handlers): Undo {
  const undos = Object.entries(handlers).map(([channel, handler]) =>
    registry.registerIpcHandler(
      channel as InvokeChannel,
      (_event, payload) =>
        withUserMessage(() => (handler as (payload: unknown) => unknown)(payload)) as never,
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
