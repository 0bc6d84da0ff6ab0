/** What the restless user and the others have done, and what the program has asked of Telegram meanwhile. */
import type { SandboxTelegram } from '../telegram';
import type { RecordedRequest } from '../telegram/telegram';

const REMEMBERED_STEPS = 50;
/** Requests that write, send, read or delete something in a chat. */
const CHANGES = /^(send(?!ChatAction)|resend|forward|edit|setChatDraft|view|delete|leaveChat)/;
const WORDS = /\bvu\d{4}\b/g;

const describe = ({ _, ...fields }: RecordedRequest) => `    ${_} ${JSON.stringify(fields)}`;

export class Diary {
  private readonly steps: { description: string; requestCount: number }[] = [];

  constructor(private readonly telegram: SandboxTelegram) {}

  note(description: string): void {
    this.steps.push({ description, requestCount: this.telegram.requests().length });
  }

  /**
   * Returns the last steps, each followed by the requests that have changed a chat named in the faults since the step before.
   * Earlier requests come first, if they hold a word that is named there.
   */
  lastSteps(faults: readonly string[]): string[] {
    const requests = this.telegram.requests();
    const named = faults.join('\n');
    const words = named.match(WORDS) ?? [];
    const first = Math.max(0, this.steps.length - REMEMBERED_STEPS);
    const countBefore = (index: number) => this.steps[index - 1]?.requestCount ?? 0;
    const earlier = requests
      .slice(0, countBefore(first))
      .map(describe)
      .filter((request) => words.some((word) => request.includes(word)));
    const steps = this.steps.slice(first).flatMap(({ description, requestCount }, index) => [
      description,
      ...requests
        .slice(countBefore(first + index), requestCount)
        .filter(({ _, chat_id }) => CHANGES.test(_) && chat_id && named.includes(String(chat_id)))
        .map(describe),
    ]);
    return [...earlier, ...steps];
  }
}
