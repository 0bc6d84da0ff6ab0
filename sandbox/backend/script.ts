import { Refusal } from './errors';
import { type PreparedDocument, refusedResult, type WireResult } from './executor';
import { createGate, createSignal, type Gate } from './signals';

/** One request as a test sees it. */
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
  /** An HTTP status with a body of the caller's choice, by default a gateway's HTML page. */
  | { kind: 'http'; status: number; body?: string }
  /** A GraphQL error in an otherwise successful answer. */
  | { kind: 'graphql'; message: string; errorType?: string; errorInfo?: Record<string, unknown> }
  /** The connection breaks before the backend has done anything. */
  | { kind: 'unreached' }
  /** The backend does its work, then the connection breaks: the sender cannot know. */
  | { kind: 'answer-lost' };

/** What a scripted answer gets: the request, and the way to the backend's own answer. */
export interface ScriptedRequest {
  variables: Record<string, unknown>;
  viewerId: string | null;
  /** Lets the backend answer as if there were no script; gives the answer's `data`. */
  proceed(): Promise<Record<string, unknown>>;
}

/** Gives the answer's `data` record. */
export type Answer = (request: ScriptedRequest) => Record<string, unknown> | Promise<Record<string, unknown>>;

interface Step {
  operationName: string;
  /** How many requests it still applies to. */
  left: number;
  failure?: Failure;
  answer?: Answer;
  repeats?: boolean;
}

/** What tests ask of the answers: to be held back, failed, repeated or replaced, by the operation's name. */
export class Script {
  readonly requests: RecordedRequest[] = [];
  private readonly steps: Step[] = [];
  private readonly gates = new Map<string, Set<Gate>>();
  private readonly lastAnswers = new Map<string, WireResult>();
  private readonly arrival = createSignal();

  /** Holds every answer to the operation back until the returned function is called. */
  hold(operationName: string): () => void {
    const gate = createGate();
    const gates = this.gates.get(operationName) ?? new Set();
    this.gates.set(operationName, gates.add(gate));
    return () => {
      gates.delete(gate);
      gate.open();
    };
  }

  /** Opens whatever is still held, so that nothing waits for ever. */
  releaseAll(): void {
    for (const gates of this.gates.values()) {
      for (const gate of gates) gate.open();
      gates.clear();
    }
  }

  fail(operationName: string, failure: Failure, times: number): () => void {
    return this.add({ operationName, left: times, failure });
  }

  answer(operationName: string, answer: Answer, times: number): () => void {
    return this.add({ operationName, left: times, answer });
  }

  repeat(operationName: string, times: number): () => void {
    return this.add({ operationName, left: times, repeats: true });
  }

  /** Waits until the operation has been asked for `count` times since the backend started. */
  async arrived(operationName: string, count: number): Promise<void> {
    while (this.named(operationName).length < count) await this.arrival.next();
  }

  named(operationName?: string): RecordedRequest[] {
    if (operationName === undefined) return [...this.requests];
    return this.requests.filter((request) => request.operationName === operationName);
  }

  record(request: RecordedRequest): void {
    this.requests.push(request);
    this.arrival.tell();
  }

  /**
   * Carries out what was asked for one request. Answers the result to send, or the failure of the connection
   * that the endpoint must show.
   */
  async play(
    document: PreparedDocument,
    request: RecordedRequest,
    work: () => Promise<WireResult>,
  ): Promise<WireResult | Exclude<Failure, { kind: 'graphql' }>> {
    const step = this.take(request.operationName);
    const result = await this.outcome(step, document, request, work);
    for (const gate of [...(this.gates.get(request.operationName) ?? [])]) await gate.opened;
    if ('data' in result && !step) this.lastAnswers.set(request.operationName, result);
    return result;
  }

  private async outcome(
    step: Step | undefined,
    document: PreparedDocument,
    request: RecordedRequest,
    work: () => Promise<WireResult>,
  ): Promise<WireResult | Exclude<Failure, { kind: 'graphql' }>> {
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
    if (failure.kind === 'answer-lost') await work();
    return failure;
  }

  private add(step: Step): () => void {
    this.steps.push(step);
    return () => {
      step.left = 0;
    };
  }

  /** The first step that applies to the operation, or to any operation ("*"). */
  private take(operationName: string): Step | undefined {
    const step = this.steps.find(
      (candidate) =>
        candidate.left > 0 && (candidate.operationName === operationName || candidate.operationName === '*'),
    );
    if (step) step.left -= 1;
    return step;
  }
}
