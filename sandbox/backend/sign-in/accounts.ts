import { randomUUID } from 'node:crypto';
import type { ZulvoAccount } from '../../world/types';

/** An account of the user pool in its current state. */
export interface PoolAccount extends ZulvoAccount {
  isEmailVerified: boolean;
  /** The e-mail address that replaces the current one once its code was entered; null for none. */
  awaitedEmail: string | null;
  /** The release of the legal documents that its owner accepted last; null before any. */
  acceptedReleaseId: string | null;
  /** Blocks the account until its owner has accepted the current release. */
  mustAcceptLegal: boolean;
}

/** The Zulvo accounts, which the user pool, the sign-in functions and the sign-in bot share. */
export class Accounts {
  private readonly bySubject = new Map<string, PoolAccount>();

  /** Creates an account from the world's description; its owner has accepted the given release. */
  restore(described: ZulvoAccount, acceptedReleaseId: string | null): PoolAccount {
    const isEmailVerified = described.email !== null;
    const account = {
      ...described,
      isEmailVerified,
      awaitedEmail: null,
      acceptedReleaseId,
      mustAcceptLegal: false,
    };
    this.bySubject.set(account.subject, account);
    return account;
  }

  create(phoneNumber: string | null, password: string, email: string | null = null): PoolAccount {
    const account = this.restore(
      { subject: randomUUID(), phoneNumber, password, email, telegramUserId: null },
      null,
    );
    account.isEmailVerified = false;
    return account;
  }

  /**
   * Finds an account by any name with which it can sign in: its id, phone number or verified e-mail address.
   */
  named(username: string): PoolAccount | undefined {
    return (
      this.bySubject.get(username) ??
      this.all().find(
        ({ phoneNumber, email, isEmailVerified }) =>
          phoneNumber === username || (isEmailVerified && email === username),
      )
    );
  }

  linkedTo(telegramUserId: string): PoolAccount | undefined {
    return this.all().find((account) => account.telegramUserId === telegramUserId);
  }

  all(): PoolAccount[] {
    return [...this.bySubject.values()];
  }

  delete({ subject }: PoolAccount): void {
    this.bySubject.delete(subject);
  }
}

const passwordRules: [test: RegExp, complaint: string][] = [
  [/^.{8,}$/s, 'Password not long enough'],
  [/[A-Z]/, 'Password must have uppercase characters'],
  [/[a-z]/, 'Password must have lowercase characters'],
  [/\d/, 'Password must have numeric characters'],
  [/[^A-Za-z\d]/, 'Password must have symbol characters'],
];

/** The pool's error message for a password that violates its policy; undefined for a valid one. */
export const passwordComplaint = (password: string) =>
  passwordRules.find(([test]) => !test.test(password))?.[1];
