/** Links the signed-in Zulvo account to the Telegram account of this device. */
import { Epoch } from '../../../shared/concurrency';
import { errorMessage } from '../../../shared/error-text';
import { logFailure } from '../../foundation/observability';
import {
  isLegalAcceptanceRequired,
  type LinkStatusAnswer,
  SIGNUP_CONSENT_METHOD,
} from './authVerificationClient';
import { sendVerificationMessage } from './botProof';
import type { FlowContext } from './flowContext';
import type { LinkMode } from './flowState';

const POLL_INTERVAL_MS = 2_000;
const finalStatuses: ReadonlyArray<LinkStatusAnswer['status']> = [
  'verified',
  'failed',
  'expired',
  'mismatch',
];

/** Records that the user has accepted the displayed terms, and checks that the backend has stored it. */
export async function confirmLegalAcceptance({ functions, get, set }: FlowContext): Promise<void> {
  const legal = get().legalDocuments;
  if (!legal) throw new Error('legal_acceptance_required');
  try {
    await functions.acceptLegal({ legal, method: SIGNUP_CONSENT_METHOD });
  } catch (error) {
    if (errorMessage(error) === 'legal_version_outdated') set({ legalDocuments: null });
    throw error;
  }
  if (isLegalAcceptanceRequired(await functions.fetchAccountWithLegalShared())) {
    throw new Error('legal_acceptance_required');
  }
}

/**
 * Starts an attempt, sends the proof to the bot, and switches the flow to the step that waits for the result.
 */
export async function beginLinkAttempt(flow: FlowContext, linkMode: LinkMode): Promise<void> {
  const { status, error, phase, nonce, requiresContact } = await flow.functions.startLinking();
  if (status === 'failed') throw new Error(error || 'support_required');
  if (phase !== 'committing') await sendVerificationMessage(flow, nonce, requiresContact);
  flow.show({ step: 'linking', linkMode, linkNonce: nonce });
}

/**
 * Polls the attempt's status until it has ended. Requests may overlap, so the first final result or error
 * settles the attempt and the rest are ignored. Returns a function that stops polling.
 */
export function pollLinkStatus(
  { auth, clock, functions, identity }: FlowContext,
  nonce: string,
  onFailure: (error: unknown) => void,
): () => void {
  const polls = new Epoch();
  const isCurrent = polls.begin();
  let isSettled = false;
  let cancelTick = () => {};

  async function conclude({ status, error }: LinkStatusAnswer): Promise<void> {
    if (status === 'mismatch' && auth.getState().isAuthenticated) await auth.signOutZulvoOnly();
    if (status !== 'verified') throw new Error(error || status);
    await functions.acknowledgeLink(nonce);
    // Only a token issued after linking contains the Telegram user.
    if (!(await identity.getIdToken({ forceRefresh: true }))) throw new Error('sign_in_required');
    if (!isCurrent()) return;
    auth.setVerified(true);
    auth.setTelegramAuthenticated(true);
  }

  async function settle(outcome: Promise<LinkStatusAnswer>): Promise<void> {
    if (!isCurrent() || isSettled) return;
    isSettled = true;
    cancelTick();
    try {
      await conclude(await outcome);
    } catch (error) {
      logFailure('Authentication step failed', error);
      if (isCurrent()) onFailure(error);
    }
  }

  function tick(): void {
    cancelTick = clock.after(POLL_INTERVAL_MS, tick);
    const answer = functions.fetchLinkStatus(nonce);
    answer.then(
      ({ status }) => (finalStatuses.includes(status) ? settle(answer) : undefined),
      () => settle(answer),
    );
  }

  tick();
  return () => {
    polls.raise();
    cancelTick();
  };
}
