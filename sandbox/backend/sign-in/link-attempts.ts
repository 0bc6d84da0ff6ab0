import { randomBytes } from 'node:crypto';
import type { Accounts, PoolAccount } from './accounts';

/** The state of an attempt, as the check endpoint returns it. */
export interface LinkStatus {
  status: 'pending' | 'verified' | 'failed' | 'expired' | 'mismatch';
  error?: string;
}

/** The parts of a message to the sign-in bot that matter for the proof. */
export interface BotMessage {
  id: number;
  /** Telegram id of the sender. */
  senderId: string;
  text?: string;
  contact?: { userId: string; phoneNumber: string };
  replyToId?: number;
}

export interface LinkAttempt {
  nonce: string;
  account: PoolAccount;
  /** A first link must also prove that the Telegram account has the phone number of the Zulvo account. */
  requiresContact: boolean;
  expiresAtMs: number;
  /** The message with the nonce; null until it has arrived. */
  proof: BotMessage | null;
  outcome: LinkStatus | null;
  isAcknowledged: boolean;
}

const PROOF_PREFIX = 'auth2#';
const ATTEMPT_LIFETIME_MS = 10 * 60 * 1000;

/** Attempts to link a Zulvo account to the Telegram account that writes to the sign-in bot. */
export class LinkAttempts {
  private readonly byNonce = new Map<string, LinkAttempt>();

  constructor(
    private readonly accounts: Accounts,
    private readonly clock: () => number,
  ) {}

  /** Begins an attempt, or returns the account's verified one whose acknowledgement is still missing. */
  start(account: PoolAccount): LinkAttempt {
    for (const attempt of this.byNonce.values()) {
      const isUnfinished = attempt.outcome?.status === 'verified' && !attempt.isAcknowledged;
      if (attempt.account === account && isUnfinished) return attempt;
    }
    const attempt: LinkAttempt = {
      nonce: randomBytes(18).toString('base64url'),
      account,
      requiresContact: account.telegramUserId === null,
      expiresAtMs: this.clock() + ATTEMPT_LIFETIME_MS,
      proof: null,
      outcome: null,
      isAcknowledged: false,
    };
    this.byNonce.set(attempt.nonce, attempt);
    return attempt;
  }

  /** Finds only attempts of the account itself. */
  find(account: PoolAccount, nonce: string): LinkAttempt | undefined {
    const attempt = this.byNonce.get(nonce);
    return attempt?.account === account ? attempt : undefined;
  }

  statusOf({ outcome, expiresAtMs }: LinkAttempt): LinkStatus {
    return outcome ?? { status: expiresAtMs <= this.clock() ? 'expired' : 'pending' };
  }

  /** Handles a message to the bot; returns the outcome of the attempt that it completes, if any. */
  hear(message: BotMessage): LinkStatus | null {
    const attempt = this.meantBy(message);
    if (!attempt || this.statusOf(attempt).status !== 'pending') return null;
    attempt.proof ??= message;
    attempt.outcome = this.judge(attempt, message);
    if (attempt.outcome?.status === 'verified') attempt.account.telegramUserId = message.senderId;
    return attempt.outcome;
  }

  private meantBy({ text, contact, senderId, replyToId }: BotMessage): LinkAttempt | undefined {
    if (text?.startsWith(PROOF_PREFIX)) return this.byNonce.get(text.slice(PROOF_PREFIX.length));
    if (!contact) return undefined;
    return [...this.byNonce.values()].find(
      ({ proof }) => proof?.senderId === senderId && proof.id === replyToId,
    );
  }

  private judge(
    { account, requiresContact }: LinkAttempt,
    { senderId, contact }: BotMessage,
  ): LinkStatus | null {
    if (!requiresContact) return { status: account.telegramUserId === senderId ? 'verified' : 'mismatch' };
    if (!contact) return null;
    const isOwn =
      contact.userId === senderId && `+${contact.phoneNumber.replace(/\D/g, '')}` === account.phoneNumber;
    if (!isOwn) return { status: 'failed', error: 'contact_mismatch' };
    const holder = this.accounts.linkedTo(senderId);
    return holder && holder !== account
      ? { status: 'failed', error: 'link_conflict' }
      : { status: 'verified' };
  }
}
