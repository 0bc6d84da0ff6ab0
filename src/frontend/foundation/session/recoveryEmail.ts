/** The address to which the user pool sends password reset codes. */
import {
  confirmUserAttribute,
  deleteUserAttributes,
  fetchUserAttributes,
  updateUserAttributes,
} from 'aws-amplify/auth';
import { SingleFlight } from '../../../shared/concurrency';
import { withPlainDigits } from '../../../shared/fold';
import { failUnlessDone } from '../../../shared/lost-answers';
import { parseRecord } from '../../../shared/records';
import { createStore, guardSession, registerReset } from '../stores';

/** The window event that reports a changed address to the store; its detail is `RecoveryEmailChange`. */
const RECOVERY_EMAIL_STATUS_EVENT = 'zulvo:recovery-email-status-changed';

/** Web storage key of the unconfirmed address: until then, a pool may keep returning the old one. */
export const AWAITED_RECOVERY_EMAIL_KEY = 'zulvo.recoveryEmail.awaited';

export type RecoveryEmailStatus = 'none' | 'pending' | 'verified';

interface RecoveryEmailChange {
  status: RecoveryEmailStatus;
  email?: string;
}

interface RecoveryEmail {
  /** Empty when none is set. */
  email: string;
  isVerified: boolean;
}

interface RecoveryEmailState extends RecoveryEmail {
  isLoaded: boolean;
  isLoading: boolean;
  /** Reads the address unless it is known; concurrent calls share one request. */
  load(): Promise<void>;
  /** Always reads the address again. */
  refresh(): Promise<void>;
  setRecoveryEmail(recoveryEmail: RecoveryEmail): void;
  /** Without an address the current one stays, unless the status is "none". */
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

window.addEventListener(RECOVERY_EMAIL_STATUS_EVENT, (event) => {
  const { detail } = event as CustomEvent<RecoveryEmailChange | null>;
  if (detail?.status) useRecoveryEmailStore.getState().setRecoveryEmailStatus(detail.status, detail.email);
});

export function normalizeEmail(text: string): string {
  return text.trim().toLowerCase();
}

export function isValidEmail(text: string): boolean {
  return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(normalizeEmail(text));
}

async function fetchPoolEmail(): Promise<RecoveryEmail> {
  const attributes = await fetchUserAttributes();
  return { email: attributes.email ?? '', isVerified: attributes.email_verified === 'true' };
}

interface AwaitedEmail {
  email: string;
  /** What the pool had before; null when that was not known. */
  replaced: string | null;
}

const readAwaited = () =>
  parseRecord(localStorage.getItem(AWAITED_RECOVERY_EMAIL_KEY)) as AwaitedEmail | null;

async function fetchRecoveryEmail(): Promise<RecoveryEmail> {
  const held = await fetchPoolEmail();
  const awaited = readAwaited();
  if (!awaited || awaited.email === held.email) return held;
  const isStillAwaited = awaited.replaced === null || awaited.replaced === held.email;
  if (isStillAwaited) return { email: awaited.email, isVerified: false };
  localStorage.removeItem(AWAITED_RECOVERY_EMAIL_KEY); // another device has set a newer one
  return held;
}

/** Has the pool send a code to the address, which takes effect only once the code is confirmed. */
export async function updateRecoveryEmail(email: string): Promise<void> {
  const address = normalizeEmail(email);
  const { isLoaded, email: shown } = useRecoveryEmailStore.getState();
  const earlier = readAwaited();
  const replaced = earlier ? earlier.replaced : isLoaded ? shown : null;
  await updateUserAttributes({ userAttributes: { email: address } });
  const awaited: AwaitedEmail = { email: address, replaced };
  localStorage.setItem(AWAITED_RECOVERY_EMAIL_KEY, JSON.stringify(awaited));
}

/** Setting the same address again makes the pool send a new code. */
export const resendRecoveryEmailCode = updateRecoveryEmail;

export async function confirmRecoveryEmail(code: string): Promise<void> {
  const awaited = readAwaited()?.email;
  const couldBeSent = navigator.onLine;
  await failUnlessDone(
    () =>
      confirmUserAttribute({
        userAttributeKey: 'email',
        confirmationCode: withPlainDigits(code).replace(/\s/g, ''),
      }),
    async () => {
      if (!couldBeSent) return false;
      const { email, isVerified } = await fetchPoolEmail();
      return isVerified && email === (awaited ?? email);
    },
  );
  localStorage.removeItem(AWAITED_RECOVERY_EMAIL_KEY);
}

/** Removes the unconfirmed address, or else the pool's. Returns what remains. */
export async function removeRecoveryEmail(): Promise<RecoveryEmail> {
  const awaited = readAwaited()?.email;
  const held: RecoveryEmail =
    awaited === undefined ? { email: '', isVerified: false } : await fetchPoolEmail();
  const isOlder = held.isVerified && held.email !== awaited;
  if (!isOlder) await deleteUserAttributes({ userAttributeKeys: ['email'] });
  localStorage.removeItem(AWAITED_RECOVERY_EMAIL_KEY);
  return isOlder ? held : { email: '', isVerified: false };
}

export function emitRecoveryEmailStatus(status: RecoveryEmailStatus, email?: string): void {
  window.dispatchEvent(
    new CustomEvent<RecoveryEmailChange>(RECOVERY_EMAIL_STATUS_EVENT, { detail: { status, email } }),
  );
}
