import { RequestScript } from '../script';
import { Refusal } from './errors';
import { type PreparedDocument, refusedResult, type WireResult } from './executor';

/** One recorded request. */
export interface RecordedRequest {
  /** The operation's name, such as `CreateSubgroup`. */
  operationName: string;
  variables: Record<string, unknown>;
  /** Telegram id of the sender; null when the token was refused. */
  viewerId: string | null;
  atMs: number;
}

/** How an answer fails. */
export type Failure =
  /** An HTTP status with the given body, by default a gateway's HTML page. */
  | { kind: 'http'; status: number; body?: string }
  /** Too many requests: refused before the backend has done anything. */
  | { kind: 'throttled' }
  /** A GraphQL error in an otherwise successful answer. */
  | { kind: 'graphql'; message: string; errorType?: string; errorInfo?: Record<string, unknown> }
  /**
   * The operation succeeds, but one field of the answer is null, with an error next to the data. Where the schema
   * forbids null, what holds the field is null instead: `emptied` is the length of the path to it.
   */
  | { kind: 'field'; path: (string | number)[]; message: string; emptied?: number }
  /** The connection breaks before the backend has done anything. */
  | { kind: 'unreached' }
  /** The connection breaks after the backend has done the work, so the client doesn't know the outcome. */
  | { kind: 'answer-lost' };

type FieldFailure = Extract<Failure, { kind: 'field' }>;
type ConnectionFailure = Exclude<Failure, FieldFailure | { kind: 'graphql' }>;

/** Passed to a scripted answer: the request, and a way to get the backend's own answer. */
export interface ScriptedRequest {
  variables: Record<string, unknown>;
  viewerId: string | null;
  /** Runs the request as if there were no script; returns the answer's `data`. */
  proceed(): Promise<Record<string, unknown>>;
}

/** Returns the answer's `data`. */
export type Answer = (request: ScriptedRequest) => Record<string, unknown> | Promise<Record<string, unknown>>;

interface Step {
  failure?: Failure;
  answer?: Answer;
  repeats?: boolean;
}

/** Lets tests hold, fail, repeat or replace answers, by the operation's name. */
export class Script extends RequestScript<RecordedRequest, Step> {
  private readonly lastAnswers = new Map<string, WireResult>();

  constructor() {
    super((request) => request.operationName);
  }

  fail(operationName: string, failure: Failure, times: number): () => void {
    return this.add(operationName, times, { failure });
  }

  answer(operationName: string, answer: Answer, times: number): () => void {
    return this.add(operationName, times, { answer });
  }

  repeat(operationName: string, times: number): () => void {
    return this.add(operationName, times, { repeats: true });
  }

  /**
   * Applies the script to one request. Returns the result to send, or the connection failure that
   * the endpoint must simulate.
   */
  async play(
    document: PreparedDocument,
    request: RecordedRequest,
    work: () => Promise<WireResult>,
  ): Promise<WireResult | ConnectionFailure> {
    const step = this.take(request.operationName);
    const result = await this.outcome(step, document, request, work);
    await this.released(request.operationName);
    if ('data' in result && !step) this.lastAnswers.set(request.operationName, result);
    return result;
  }

  private async outcome(
    step: Step | undefined,
    document: PreparedDocument,
    request: RecordedRequest,
    work: () => Promise<WireResult>,
  ): Promise<WireResult | ConnectionFailure> {
    if (step?.repeats) return this.lastAnswers.get(request.operationName) ?? work();
    if (step?.answer) {
      const { variables, viewerId } = request;
      const proceed = async () => {
        const { data, errors } = await work();
        const error = errors?.[0];
        if (error) throw new Refusal(error.message, error.errorType ?? '', error.errorInfo);
        return data ?? {};
      };
      try {
        return { data: await step.answer({ variables, viewerId, proceed }) };
      } catch (error) {
        return refusedResult(document, error);
      }
    }
    const failure = step?.failure;
    if (!failure) return work();
    if (failure.kind === 'graphql') {
      const { message, errorType = '', errorInfo = null } = failure;
      return refusedResult(document, new Refusal(message, errorType, errorInfo));
    }
    if (failure.kind === 'field') return withFailedField(await work(), failure);
    if (failure.kind === 'answer-lost') await work();
    return failure;
  }
}

function withFailedField(result: WireResult, { path, message, emptied }: FieldFailure): WireResult {
  const data = structuredClone(result.data);
  const missing = path.slice(0, emptied);
  const container = missing.slice(0, -1).reduce<unknown>((value, key) => (value as never)[key], data);
  (container as Record<string | number, unknown>)[missing.at(-1)!] = null;
  const error = { message, errorType: null, errorInfo: null, path, locations: null, data: null };
  return { data, errors: [...(result.errors ?? []), error] };
}
