import { createGate, createSignal, type Gate } from './signals';

/** The name by which a step or a gate applies to every request. */
const anyName = '*';

/**
 * The requests that the sandbox's Telegram or backend has received, and the tests'
 * control over its answers: a test can hold them, or replace them by a step of its own.
 * Both apply to a request's name, or to all with "*".
 */
export class RequestScript<Request, Step> {
  readonly requests: Request[] = [];
  private readonly steps: { name: string; left: number; step: Step }[] = [];
  private readonly gates = new Map<string, Set<Gate>>();
  private readonly arrival = createSignal();

  constructor(private readonly nameOf: (request: Request) => string) {}

  record(request: Request): void {
    this.requests.push(request);
    this.arrival.tell();
  }

  named(name?: string): Request[] {
    if (name === undefined) return [...this.requests];
    return this.requests.filter((request) => this.nameOf(request) === name);
  }

  /** Waits until the name has been requested `count` times since the start. */
  async arrived(name: string, count: number): Promise<void> {
    while (this.named(name).length < count) await this.arrival.next();
  }

  /** Holds every answer to the name until the returned function is called. */
  hold(name: string): () => void {
    const gate = createGate();
    const gates = this.gates.get(name) ?? new Set();
    this.gates.set(name, gates.add(gate));
    return () => {
      gates.delete(gate);
      gate.open();
    };
  }

  /** Resolves when answers to the name are no longer held. */
  async released(name: string): Promise<void> {
    for (const held of [name, anyName]) {
      for (const gate of [...(this.gates.get(held) ?? [])]) await gate.opened;
    }
  }

  /** Releases everything that is still held, so that nothing waits for ever. */
  releaseAll(): void {
    for (const gates of this.gates.values()) {
      for (const gate of gates) gate.open();
      gates.clear();
    }
  }

  /** Applies the step to the next `times` requests of the name, until the returned function is called. */
  add(name: string, times: number, step: Step): () => void {
    const entry = { name, left: times, step };
    this.steps.push(entry);
    return () => {
      entry.left = 0;
    };
  }

  /** Returns the first step that applies to the name, and counts it as used once. */
  take(name: string): Step | undefined {
    const entry = this.steps.find((it) => it.left > 0 && (it.name === name || it.name === anyName));
    if (!entry) return undefined;
    entry.left -= 1;
    return entry.step;
  }
}
