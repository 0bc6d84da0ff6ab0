/** What the restless user and the others have done, and what the program has asked of Telegram meanwhile. */
import type { SandboxTelegram } from '../telegram';

const REMEMBERED_STEPS = 50;
/** Requests that write, send, read or delete something in a chat. */
const CHANGES = /^(send(?!ChatAction)|resend|forward|edit|setChatDraft|view|delete|leaveChat)/;

export class Diary {
  private readonly steps: { description: string; requestCount: number }[] = [];

  constructor(private readonly telegram: SandboxTelegram) {}

  note(description: string): void {
    this.steps.push({ description, requestCount: this.telegram.requests().length });
  }

  /** Returns the last steps, each followed by the requests that have changed a chat named in the faults since the step before. */
  lastSteps(faults: readonly string[]): string[] {
    const requests = this.telegram.requests();
    const isNamed = (chatId: unknown) => faults.some((fault) => chatId && fault.includes(String(chatId)));
    const first = Math.max(0, this.steps.length - REMEMBERED_STEPS);
    return this.steps.slice(first).flatMap(({ description, requestCount }, index) => [
      description,
      ...requests
        .slice(this.steps[first + index - 1]?.requestCount ?? 0, requestCount)
        .filter(({ _, chat_id }) => CHANGES.test(_) && isNamed(chat_id))
        .map(({ _, ...fields }) => `    ${_} ${JSON.stringify(fields)}`),
    ]);
  }
}
