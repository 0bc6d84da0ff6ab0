/** The address to which the user pool sends password reset codes. */
import {
  confirmUserAttribute,
  deleteUserAttributes,
  fetchUserAttributes,
  updateUserAttributes,
} from 'aws-amplify/auth';
import { SingleFlight } from '../../../shared/concurrency';
import { createStore, guardSession, registerReset } from '../stores';

/** The window event by which a change of the address is announced; its detail is `RecoveryEmailChange`. */
export const RECOVERY_EMAIL_STATUS_EVENT = 'zulvo:recovery-email-status-changed';

export type RecoveryEmailStatus = 'none' | 'pending' | 'verified';

export interface RecoveryEmailChange {
  status: RecoveryEmailStatus;
  email?: string;
}

export interface RecoveryEmail {
  /** Empty when none is set. */
  email: string;
  isVerified: boolean;
}

export interface RecoveryEmailState extends RecoveryEmail {
  isLoaded: boolean;
  isLoading: boolean;
  /** Reads the address unless it is known; concurrent calls join one request. */
  load(): Promise<void>;
  /** Reads it in any case. */
  refresh(): Promise<void>;
  setRecoveryEmail(recoveryEmail: RecoveryEmail): void;
  /** Without an address the held one stays, unless the status is "none". */
  setRecoveryEmailStatus(status: RecoveryEmailStatus, email?: string): void;
}

const reads = new SingleFlight<'email', void>();
registerReset('account', () => reads.forget());

export const useRecoveryEmailStore = createStore<RecoveryEmailState>('account', (set, get) => ({
  email: '',
  isVerified: false,
  isLoaded: false,
  isLoading: false,
  load: async () => (get().isLoaded ? undefined : get().refresh()),
  refresh: () =>
    reads.run('email', async () => {
      const isCurrent = guardSession();
      set({ isLoading: true });
      try {
        const recoveryEmail = await fetchRecoveryEmail();
        if (isCurrent()) get().setRecoveryEmail(recoveryEmail);
      } catch (error) {
        if (isCurrent()) set({ isLoading: false });
        throw error;
      }
    }),
  setRecoveryEmail: ({ email, isVerified }) => set({ email, isVerified, isLoaded: true, isLoading: false }),
  setRecoveryEmailStatus: (status, email = get().email) =>
    get().setRecoveryEmail({ email: status === 'none' ? '' : email, isVerified: status === 'verified' }),
}));

export function normalizeEmail(text: string): string {
  return text.trim().toLowerCase();
}

export function isValidEmail(text: string): boolean {
  return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(normalizeEmail(text));
}

async function fetchRecoveryEmail(): Promise<RecoveryEmail> {
  const attributes = await fetchUserAttributes();
  return { email: attributes.email ?? '', isVerified: attributes.email_verified === 'true' };
}

/** Sets the address; the pool marks it unverified and sends it a code. */
export async function updateRecoveryEmail(email: string): Promise<void> {
  await updateUserAttributes({ userAttributes: { email: normalizeEmail(email) } });
}

/** Setting the same address again makes the pool send a new code. */
export const resendRecoveryEmailCode = updateRecoveryEmail;

export function confirmRecoveryEmail(code: string): Promise<void> {
  return confirmUserAttribute({ userAttributeKey: 'email', confirmationCode: code.trim() });
}

export function removeRecoveryEmail(): Promise<void> {
  return deleteUserAttributes({ userAttributeKeys: ['email'] });
}

export function emitRecoveryEmailStatus(status: RecoveryEmailStatus, email?: string): void {
  window.dispatchEvent(
    new CustomEvent<RecoveryEmailChange>(RECOVERY_EMAIL_STATUS_EVENT, { detail: { status, email } }),
  );
}
