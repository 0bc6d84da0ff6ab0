import { randomInt } from 'node:crypto';
import type { PoolAccount } from './accounts';
import { SignInRefusal } from './refusal';

/** An e-mail of the user pool. */
export interface Mail {
  to: string;
  purpose: 'confirm-sign-up' | 'verify-email' | 'reset-password';
  code: string;
}

const CODE_LIFETIME_MS = 60 * 60 * 1000;
const WRONG_CODES_ALLOWED = 5;

/** The codes that the pool has sent by e-mail and that were not entered yet. */
export class MailedCodes {
  readonly mails: Mail[] = [];
  readonly readers = new Set<(mail: Mail) => void>();
  private readonly awaited = new Map<string, { code: string; expiresAtMs: number; wrongTries: number }>();

  constructor(private readonly clock: () => number) {}

  /** Sends a code, which replaces any earlier one; returns the delivery details for the pool's answer. */
  send({ subject }: PoolAccount, to: string, purpose: Mail['purpose']) {
    const mail = { to, purpose, code: String(randomInt(100_000, 1_000_000)) };
    const expiresAtMs = this.clock() + CODE_LIFETIME_MS;
    this.awaited.set(`${subject}:${purpose}`, { code: mail.code, expiresAtMs, wrongTries: 0 });
    this.mails.push(mail);
    for (const read of [...this.readers]) read(mail);
    const Destination = to.replace(/^(.).*@(.).*$/, '$1***@$2***');
    return { AttributeName: 'email', DeliveryMedium: 'EMAIL', Destination };
  }

  /** Consumes the code; refuses any but the last one sent. */
  redeem({ subject }: PoolAccount, purpose: Mail['purpose'], code: string): void {
    const key = `${subject}:${purpose}`;
    const entry = this.awaited.get(key);
    if (!entry || entry.expiresAtMs <= this.clock()) {
      throw new SignInRefusal('ExpiredCodeException', 'Invalid code provided, please request a code again.');
    }
    if (entry.wrongTries >= WRONG_CODES_ALLOWED) {
      throw new SignInRefusal(
        'LimitExceededException',
        'Attempt limit exceeded, please try after some time.',
      );
    }
    if (code !== entry.code) {
      entry.wrongTries += 1;
      throw new SignInRefusal(
        'CodeMismatchException',
        'Invalid verification code provided, please try again.',
      );
    }
    this.awaited.delete(key);
  }
}
