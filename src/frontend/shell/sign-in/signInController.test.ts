/*
 * Runs the real SignInController against scripted answers from Telegram, the sign-in functions and
 * the session, and checks the state it publishes. startFlow builds a new controller and returns
 * the handles to drive it: a manual clock, a way to emit Telegram updates and a record of the
 * calls sent. The flow's time moves only when the clock is advanced, so timeouts and polling can
 * be checked to the millisecond. Tests script the answers, call the controller or announce an
 * update, let pending work settle and then read the state.
 */
import type * as Td from 'tdlib-types';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { ManualClock } from '../../../shared/concurrency';
import { type AuthState, initialAuthState } from '../../foundation/session';
import { deferred } from '../../foundation/testing';
import type { AuthVerificationClient as Functions, LinkStatusAnswer } from './authVerificationClient';
import type { SignInServices } from './flowContext';
import { SignInController } from './signInController';

const READY = { _: 'authorizationStateReady' };
const WAIT_PHONE = { _: 'authorizationStateWaitPhoneNumber' };
const BOT_CHAT = { id: 9, type: { _: 'chatTypePrivate' } };
/**
 * The password that the scripted signIn accepts; OTHER_PASSWORD is refused.
 */
const PASSWORD = 'Good-Pass-1';
const OTHER_PASSWORD = 'Other-Pass-2';
/**
 * 'Disk full' comes from resetTelegram in startFlow, which rejects each time, so this text proves
 * that a reset was attempted.
 */
const resetFailure = 'Telegram reset could not finish safely: Disk full';
const legal = { releaseId: 'r1', consents: {}, documents: {}, accepted: true };

/**
 * info is spread last and replaces whole fields: a test that passes its own type also loses the
 * length of 5.
 */
const waitCode = (info: object = {}) => ({
  _: 'authorizationStateWaitCode',
  code_info: { phone_number: '+1 555', type: { _: 'authenticationCodeTypeSms', length: 5 }, ...info },
});

/** How many of the next sign-ins find no connection. */
let brokenSignIns = 0;

/** Starts a flow with Telegram, sign-in functions and a sign-in state scripted by the test. */
async function startFlow(
  answers: Record<string, unknown> = {},
  signedIn: Partial<AuthState> = {},
  own: Partial<Functions> = {},
  holdsAccountData = async () => false,
  confirmPasswordReset: SignInServices['identity']['confirmPasswordReset'] = async () => {},
) {
  const accountPassword = PASSWORD;
  const clock = new ManualClock();
  // Lets pending work finish without moving the time.
  const settle = () => clock.advance(0);
  const listeners = new Set<(update: Td.Update) => void>();
  // Answers by method name; by default Telegram is already signed in, so the flow goes on to the
  // account. Entries are looked up at each call, so a test can change one midway, and a promise as
  // an entry holds the call open until the test resolves it.
  const telegram: Record<string, unknown> = {
    getAuthorizationState: READY,
    getMe: { id: 7, phone_number: '1555' },
    searchPublicChat: BOT_CHAT,
    sendMessage: { id: 100 },
    ...answers,
  };
  // Telegram's errors are scripted as answers with an error field, not as rejections. A method
  // without an entry answers 'ok'.
  const invoke = vi.fn(async (method: string, _params?: object) => telegram[method] ?? { _: 'ok' });
  // A real store, so changes made by signIn and the other functions reach the controller through
  // subscribe.
  const auth = createStore<AuthState>(() => ({ ...initialAuthState, isLoading: false, ...signedIn }));
  /** The claim in a refreshed token. */
  const claim = signedIn.linkedTelegramId ?? null;
  // The plain case: no account yet, a link that stays pending and terms already accepted. Entries
  // in own replace single functions, and a replaced mock here then records no calls.
  const functions = {
    requestSignup: vi.fn(async () => {}),
    detectAccount: vi.fn(async () => ({ status: 'missing' })),
    startLinking: vi.fn(async () => ({ nonce: 'n1', requiresContact: true })),
    fetchLinkStatus: vi.fn(async (): Promise<LinkStatusAnswer> => ({ status: 'pending' })),
    acknowledgeLink: vi.fn(async () => {}),
    fetchLegalDocuments: async () => legal,
    fetchAccountStatus: async () => ({ telegramUserId: '7' }),
    fetchAccountWithLegal: async () => ({ ...legal, account: {} }),
    fetchAccountWithLegalShared: async () => ({ ...legal, account: {} }),
    acceptLegal: async () => {},
  };
  const controller = new SignInController({
    clock,
    authBotUsername: 'bot',
    functions: { ...functions, ...own },
    holdsAccountData,
    resetTelegram: () => Promise.reject(new Error('Disk full')),
    telegram: {
      invoke: invoke as never,
      onUpdate(listener) {
        listeners.add(listener);
        return () => listeners.delete(listener);
      },
    },
    auth: {
      getState: auth.getState,
      subscribe: auth.subscribe,
      async signIn(_phoneNumber, password) {
        // Counts down with each call, so 1 makes only the next sign-in fail; at zero or below the
        // password decides.
        if (brokenSignIns-- > 0) throw new Error('A network error has occurred.');
        if (password !== accountPassword)
          throw new Error('Incorrect username or password. Please try again.');
        auth.setState({ isAuthenticated: true, linkedTelegramId: '7' });
      },
      signOutZulvoOnly: async () => auth.setState({ isAuthenticated: false, linkedTelegramId: null }),
      setVerified: (isVerified) => auth.setState({ isVerified }),
      setTelegramAuthenticated: (isTelegramAuthenticated) => auth.setState({ isTelegramAuthenticated }),
    },
    identity: {
      // Keeps returning the claim the flow started with, even after signIn has changed the store.
      readTokens: async () => ({ idToken: 'id', accessToken: 'access', linkedTelegramId: claim }),
      getIdToken: async () => 'id',
      requestPasswordReset: async () => null,
      confirmPasswordReset,
    },
  });
  // Registered before the first wait, so the controller is stopped even if the test fails later.
  onTestFinished(controller.start());
  await settle();

  const emit = (update: object) => {
    // Iterates over a copy, so a listener added while this update is handed out does not receive
    // it too.
    for (const listener of [...listeners]) listener(update as Td.Update);
    return settle();
  };
  return {
    controller,
    clock,
    settle,
    telegram,
    functions,
    emit,
    announce: (authorization_state: object) => emit({ _: 'updateAuthorizationState', authorization_state }),
    state: controller.store.getState,
    auth: auth.getState,
    // The parameters of the calls to one method, in order, so tests can check both their number
    // and their content.
    sent: (method: string) =>
      invoke.mock.calls.filter(([name]) => name === method).map(([, params]) => params),
  };
}

describe('Telegram’s authorisation', () => {
  it('shows no code screen that belongs to another number, or to one edited since', async () => {
    const { controller, announce, state } = await startFlow({ getAuthorizationState: WAIT_PHONE });
    await controller.telegram.submitPhoneNumber('+1555');
    await announce(waitCode({ phone_number: '+1999' }));
    // The edit withdraws the submitted number. The next update is for +1 555, which would have
    // matched +1555 despite the space, but the user is already typing another one; only submitting
    // again makes the same update welcome.
    controller.telegram.editPhoneNumber('556');
    await announce(waitCode());
    expect(state().stage.step).toBe('phone');
    await controller.telegram.submitPhoneNumber('+1555');
    await announce(waitCode());
    expect(state()).toMatchObject({ stage: { step: 'code', phoneNumber: '+1 555' }, busy: false });
  });

  it('says when Telegram does not answer, lets the user try again, and still takes a late answer', async () => {
    const answer = deferred<object>();
    const { controller, clock, settle, sent, state, telegram } = await startFlow({
      getAuthorizationState: WAIT_PHONE,
      setAuthenticationPhoneNumber: answer.promise,
    });
    void controller.telegram.submitPhoneNumber('+1555');
    // The limit is 15 s: at 14,999 ms the form is still locked, and one millisecond later it is
    // free again with a message.
    await clock.advance(14_999);
    expect(state()).toMatchObject({ busy: true, flowError: null });
    await clock.advance(1);
    const unlocked = { busy: false, flowError: expect.stringContaining('does not answer') };
    expect(state()).toMatchObject(unlocked);
    // This request waits for the same unresolved promise, so it runs into a limit of its own, 15 s
    // from here.
    void controller.telegram.submitPhoneNumber('+1555');
    expect(state()).toMatchObject({ busy: true, flowError: null });
    expect(sent('setAuthenticationPhoneNumber')).toHaveLength(2);
    await clock.advance(15_000);
    expect(state()).toMatchObject(unlocked);
    // No update is announced, so the controller has to read the new state itself when the late
    // answer arrives.
    telegram.getAuthorizationState = waitCode();
    answer.resolve({ _: 'ok' });
    await settle();
    expect(state()).toMatchObject({ stage: { step: 'code' }, busy: false, flowError: null });
  });

  it('sends one request for two presses, and lets an announced state win over its late refusal', async () => {
    const answer = deferred<object>();
    const flow = await startFlow({
      getAuthorizationState: waitCode(),
      checkAuthenticationCode: answer.promise,
    });
    // Both presses come before any answer, so the second must be dropped while the first is under
    // way.
    const presses = [flow.controller.telegram.submitCode(), flow.controller.telegram.submitCode()];
    await flow.announce({ _: 'authorizationStateWaitPassword', password_hint: 'cat' });
    // Telegram has moved on to the password by now. The refusal concerns the earlier step and must
    // neither show up as a password error nor bring the code screen back.
    answer.resolve({ error: 'PHONE_CODE_INVALID' });
    await Promise.all(presses);
    expect(flow.sent('checkAuthenticationCode')).toHaveLength(1);
    expect(flow.state()).toMatchObject({
      stage: { step: 'telegram_password', passwordHint: 'cat', passwordError: '' },
      busy: false,
    });
  });

  it('asks for another code only from the deadline, and then empties the typed one', async () => {
    const { controller, clock, sent, state } = await startFlow({
      getAuthorizationState: waitCode({ next_type: {}, timeout: 60 }),
    });
    controller.telegram.editCode('12');
    // The deadline lies 60 s after the start, so this call must not reach Telegram.
    await controller.telegram.resendCode();
    expect(sent('resendAuthenticationCode')).toEqual([]);
    await clock.advance(60_000);
    await controller.telegram.resendCode();
    expect(sent('resendAuthenticationCode')).toHaveLength(1);
    // The scripted state still has a timeout of 60, so the new deadline is a minute from the
    // current time. The typed 12 belonged to the old code and is gone.
    expect(state()).toMatchObject({
      stage: { codeInput: '', resending: false, resendDeadline: clock.now() + 60_000 },
      busy: false,
    });
  });

  // Zulvo cannot complete these states, so the flow returns to the phone step and gives the reason
  // in phoneError, where the user can enter another number.
  it.each([
    [{ _: 'authorizationStateWaitRegistration' }, 'not registered with Telegram'],
    [{ _: 'authorizationStateWaitEmailAddress' }, 'verify an email address'],
    [{ _: 'authorizationStateWaitPremiumPurchase' }, 'a purchase'],
    [waitCode({ type: { _: 'authenticationCodeTypeSmsPhrase' } }), 'made of words'],
  ])('leads back to the number from a step without a screen (%#)', async (step, words) => {
    const { state } = await startFlow({ getAuthorizationState: step });
    expect(state().stage).toEqual({ step: 'phone', phoneError: expect.stringContaining(words) });
  });

  // A failed check counts like a found account: as long as it is unknown whether data would be
  // lost, the user is asked first.
  it.each([
    ['holds an account’s data', async () => true],
    ['may hold an account’s data', () => Promise.reject(new Error('locked'))],
  ])('is given up only after a question where the device %s', async (_case, holdsAccountData) => {
    const flow = await startFlow({ getAuthorizationState: waitCode() }, {}, {}, holdsAccountData);
    await flow.controller.leaveThisNumber();
    expect(flow.state()).toMatchObject({ clearDialogOpen: true, flowError: null });
    // Confirms the question. The reset fails here, and the dialog must still close so that the
    // error behind it can be read.
    await flow.controller.resetTelegramLogin();
    expect(flow.state()).toMatchObject({ clearDialogOpen: false, flowError: resetFailure });
  });

  // holdsAccountData answers false by default, so no question is needed and the reset starts
  // directly. After its failure the flow must not stay busy, or the user could not try again.
  it('is given up at once on an empty device, and tells when that fails', async () => {
    const { controller, state } = await startFlow({ getAuthorizationState: waitCode() });
    await controller.leaveThisNumber();
    expect(state()).toMatchObject({ busy: false, clearDialogOpen: false, flowError: resetFailure });
  });
});

describe('the Zulvo account', () => {
  // Neither answer contains a phone number: one is an error, the other a user without the field.
  // An account is looked up by that number, so the flow stops at account_recovery instead of
  // guessing.
  it.each([[{ error: 'Timeout' }], [{ id: 7 }]])('is not looked for when getMe answers %j', async (getMe) => {
    const { controller, functions, state, telegram } = await startFlow({ getMe });
    expect(state()).toMatchObject({ stage: { step: 'account_recovery' }, resolvedPhoneNumber: '' });
    expect(functions.detectAccount).not.toHaveBeenCalled();
    // With a usable answer the retry goes on from there. detectAccount says 'missing', which leads
    // to the form for a new account, and the number gains its plus sign.
    telegram.getMe = { id: 7, phone_number: '1555' };
    await controller.account.retryReadiness();
    expect(state()).toMatchObject({
      stage: { step: 'signup_password' },
      resolvedPhoneNumber: '+1555',
      flowError: null,
      busy: false,
    });
  });

  // The stored session looks complete on the device, but the backend has the last word. Its code
  // chooses the step: a missing link leads to recovery, a rejected session to the password.
  it.each([
    ['link_required', 'account_recovery'],
    ['sign_in_required', 'signin_password'],
  ])('of a stored session stays unverified when the backend says %s', async (code, step) => {
    const fetchAccountStatus = () => Promise.reject(new Error(code));
    const { auth, state } = await startFlow(
      {},
      { isAuthenticated: true, linkedTelegramId: '7' },
      { fetchAccountStatus },
    );
    expect([state().stage.step, auth().isVerified]).toEqual([step, false]);
  });

  it('is confirmed without being asked once the servers answer, but not linked', async () => {
    const fetchAccountStatus = vi.fn(async () => ({ telegramUserId: '7' }));
    // Only the first call fails. A lost connection must not confirm the session, but a later retry
    // may do so without the user.
    fetchAccountStatus.mockRejectedValueOnce(new TypeError('Failed to fetch'));
    const linked = { isAuthenticated: true, linkedTelegramId: '7' };
    const stored = await startFlow({}, linked, { fetchAccountStatus });
    expect(stored.state().stage.step).toBe('account_recovery');
    await stored.controller.account.retryUnasked();
    expect(stored.auth().isVerified).toBe(true);

    // Linking was tried once at the start. The unasked retry must not try it again, so the count
    // stays at 1.
    const startLinking = vi.fn(() => Promise.reject(new Error('temporarily_unavailable')));
    const unlinked = await startFlow({}, { isAuthenticated: true }, { startLinking });
    await unlinked.controller.account.retryUnasked();
    expect([unlinked.state().stage.step, startLinking.mock.calls.length]).toEqual(['account_recovery', 1]);
  });

  it('gets past new terms by accepting them, and reads them anew when they changed meanwhile', async () => {
    // current is the release the backend asks for and accepted the one the user agreed to; the
    // account status is refused until they are equal.
    let current = 'r1';
    let accepted = '';
    const { auth, controller, settle, state } = await startFlow(
      {},
      { isAuthenticated: true, linkedTelegramId: '7' },
      {
        fetchLegalDocuments: async () => ({ ...legal, releaseId: current }),
        async fetchAccountStatus() {
          if (accepted !== current) throw new Error('legal_acceptance_required');
          return { telegramUserId: '7' };
        },
        async acceptLegal({ legal: { releaseId } }) {
          if (releaseId !== current) throw new Error('legal_version_outdated');
          accepted = releaseId;
        },
      },
    );
    expect(state()).toMatchObject({ stage: { step: 'accept_terms' }, legalDocuments: { releaseId: 'r1' } });
    // The terms change after r1 was shown. Accepting r1 is refused as outdated, so r2 must be
    // loaded and shown before it can be accepted.
    current = 'r2';
    await controller.account.acceptTerms();
    await settle();
    expect(state()).toMatchObject({
      stage: { step: 'accept_terms' },
      legalDocuments: { releaseId: 'r2' },
      flowError: expect.stringContaining('just updated'),
    });
    // Agreeing to r1 must not count for r2.
    expect(auth().isVerified).toBe(false);
    await controller.account.acceptTerms();
    expect([accepted, auth().isVerified, state().flowError]).toEqual(['r2', true, null]);
  });

  it('is created and linked once although the answer was lost and the sign-in state changes on the way', async () => {
    // A lost answer leaves open whether the account was created. The sign-in that follows settles
    // it: it succeeds with PASSWORD, so the flow continues.
    const requestSignup = () => Promise.reject(new TypeError('Failed to fetch'));
    // Holds back the answer to the message for the bot, so linking stops halfway. By then signIn
    // has already changed the session store; the form must stay busy in its step, and that change
    // must not start a second link.
    const proof = deferred<object>();
    const { controller, functions, settle, state } = await startFlow(
      { sendMessage: proof.promise },
      {},
      { requestSignup },
    );
    controller.account.editPassword(PASSWORD);
    controller.account.editPasswordConfirm(PASSWORD);
    const creating = controller.account.createAccount();
    await settle();
    expect(state()).toMatchObject({ stage: { step: 'signup_password' }, busy: true });
    proof.resolve({ id: 100 });
    await creating;
    expect(state()).toMatchObject({ stage: { step: 'linking', linkMode: 'signup' }, busy: false });
    expect(functions.startLinking).toHaveBeenCalledOnce();
  });

  it('keeps the password of the first attempt, which it then asks for', async () => {
    // The account exists with PASSWORD, so signing in with the other one fails. The user is asked
    // for the existing password in an emptied field, and nothing is signed in or linked.
    const requestSignup = () => Promise.reject(new Error('phone_account_exists'));
    const { auth, controller, functions, state } = await startFlow({}, {}, { requestSignup });
    controller.account.editPassword(OTHER_PASSWORD);
    controller.account.editPasswordConfirm(OTHER_PASSWORD);
    await controller.account.createAccount();
    expect(state()).toMatchObject({
      stage: { step: 'signin_password', zulvoPassword: '' },
      flowError: expect.stringContaining('This Zulvo account exists'),
    });
    expect([auth().isAuthenticated, functions.startLinking.mock.calls]).toEqual([false, []]);
  });

  // An expired code is ambiguous when an answer may have been lost, since the reset may already
  // have gone through. Signing in with the new password decides: PASSWORD works, so the reset
  // counts as done, while OTHER_PASSWORD is refused and the code error is shown. The attempt limit
  // is reported as such even though PASSWORD would work.
  it.each([
    ['was set although the answer was lost', 'ExpiredCodeException', PASSWORD, null],
    [
      'was not set',
      'ExpiredCodeException',
      OTHER_PASSWORD,
      'That reset code expired. Request a new code and try again.',
    ],
    [
      'may not be set now',
      'LimitExceededException',
      PASSWORD,
      'Attempt limit exceeded. Wait a few minutes and try again.',
    ],
  ])('tells whether its new password %s', async (_case, name, newPassword, flowError) => {
    const refusal = Object.assign(new Error('Invalid code provided, please request a code again.'), { name });
    const { clock, controller, state } = await startFlow({}, {}, {}, undefined, () =>
      Promise.reject(refusal),
    );
    // The check of the new password has to survive one lost connection; advancing the clock by a
    // second leaves time for another try.
    brokenSignIns = 1;
    await controller.passwordReset.requestResetCode();
    controller.passwordReset.editResetCode('218 842');
    controller.passwordReset.editNewPassword(newPassword);
    controller.passwordReset.editNewPasswordConfirm(newPassword);
    void controller.passwordReset.submitNewPassword();
    await clock.advance(1_000);
    // Without an error the reset is complete and the flow is back at the sign-in form; otherwise
    // the user stays where a new code can be requested.
    const step = flowError ? 'reset_password_confirm' : 'signin_password';
    expect(state()).toMatchObject({ stage: { step }, flowError });
  });
});

describe('linking', () => {
  const unlinked = { isAuthenticated: true };
  // Until delivery, 100 is only a provisional message id. The success update names it as
  // old_message_id and brings the final one.
  const pendingMessage = { id: 100, sending_state: { _: 'messageSendingStatePending' } };
  const delivered = (chat_id: number, id: number) => ({
    _: 'updateMessageSendSucceeded',
    old_message_id: 100,
    message: { chat_id, id },
  });

  // The reply must refer to the final id 200, not to the provisional 100, so the contact has to
  // wait for the delivery.
  it('sends the contact as a reply to the delivered proof, also when the delivery overtakes the answer', async () => {
    const answer = deferred<object>();
    const { emit, sent, settle } = await startFlow({ sendMessage: answer.promise }, unlinked);
    // This delivery is reported before sendMessage has answered, so it must be remembered until
    // the provisional id is known. The next one has the same old id but belongs to chat 8, so its
    // 300 must not be used.
    await emit(delivered(BOT_CHAT.id, 200));
    await emit(delivered(8, 300));
    answer.resolve(pendingMessage);
    await settle();
    expect(sent('sendMessage')).toMatchObject([
      { chat_id: BOT_CHAT.id, input_message_content: { text: { text: 'auth2#n1' } } },
      {
        reply_to: { message_id: 200 },
        input_message_content: { contact: { first_name: 'Zulvo verification' } },
      },
    ]);
  });

  it('gives up on a proof that is not delivered in 30 s', async () => {
    const { clock, state } = await startFlow({ sendMessage: pendingMessage }, unlinked);
    // The answer was only pending and no delivery update follows, so the wait ends at its limit
    // and the flow moves to recovery instead of staying busy.
    await clock.advance(30_000);
    expect(state()).toMatchObject({
      stage: { step: 'account_recovery' },
      flowError: expect.stringContaining('took too long'),
    });
  });

  // A search by name can find other kinds of public chats. The proof is meant for a private chat
  // with the bot, so linking ends here before a message is sent.
  it('sends nothing to a group that has the bot’s name', async () => {
    const { sent, state } = await startFlow(
      { searchPublicChat: { id: -9, type: { _: 'chatTypeSupergroup' } } },
      unlinked,
    );
    expect(sent('sendMessage')).toEqual([]);
    expect(state().flowError).toBe('Could not verify this device.');
  });

  it('is settled by the first final answer, whatever overlapping asks say later', async () => {
    // Held open one by one, so that three asks overlap within the first 4 s.
    const asks = [deferred<LinkStatusAnswer>(), deferred<LinkStatusAnswer>(), deferred<LinkStatusAnswer>()];
    let asked = 0;
    const { auth, clock, functions, state } = await startFlow({}, unlinked, {
      fetchLinkStatus: () => asks[asked++]!.promise,
    });
    await clock.advance(4_000);
    // The second ask answers first and settles the link. The same answer from the first must not
    // acknowledge it again, and the failure of the third must not show an error.
    asks[1]!.resolve({ status: 'verified' });
    asks[0]!.resolve({ status: 'verified' });
    asks[2]!.reject(new Error('unknown_nonce'));
    await clock.advance(10_000);
    // Another 10 s have passed without a fourth ask, so the polling has ended.
    expect(asked).toBe(3);
    expect(functions.acknowledgeLink).toHaveBeenCalledOnce();
    expect([auth().isVerified, state().flowError]).toEqual([true, null]);
  });

  // The session is signed in but the shared account answer says that the terms are not accepted,
  // so they come first and startLinking is not called. Accepting them lets the flow continue to
  // linking without further input.
  it('of an account that never accepted the terms waits until it has', async () => {
    let accepted = false;
    const { controller, functions, settle, state } = await startFlow({}, unlinked, {
      fetchAccountWithLegalShared: async () => ({ ...legal, accepted, account: {} }),
      acceptLegal: async () => {
        accepted = true;
      },
    });
    expect(state()).toMatchObject({ stage: { step: 'accept_terms' }, legalDocuments: { releaseId: 'r1' } });
    expect(functions.startLinking).not.toHaveBeenCalled();
    await controller.account.acceptTerms();
    await settle();
    expect(state().stage).toMatchObject({ step: 'linking', linkNonce: 'n1' });
  });

  // A mismatch signs the session out, so the password is needed again. The other two leave the
  // user signed in, and recovery can start a new link.
  it.each([
    ['expired', 'That verification link expired.', 'account_recovery'],
    ['failed', 'Telegram linking failed.', 'account_recovery'],
    ['mismatch', 'Telegram account mismatch.', 'signin_password'],
  ] as const)(
    'that ends as %s asks for the password only if no session is left',
    async (...[status, words, step]) => {
      const { auth, clock, controller, functions, state } = await startFlow({}, unlinked);
      // The first ask, made at the start, was answered 'pending'. The next one gets the final
      // status and ends the polling, which gives exactly two calls even after 10 s.
      functions.fetchLinkStatus.mockResolvedValue({ status });
      await clock.advance(10_000);
      expect(state()).toMatchObject({ stage: { step }, flowError: expect.stringContaining(words) });
      expect(auth()).toMatchObject({ isAuthenticated: step === 'account_recovery', isVerified: false });
      expect(functions.fetchLinkStatus).toHaveBeenCalledTimes(2);
      // After a mismatch there is no session left to retry with, so the rest concerns the other
      // two cases.
      if (step === 'signin_password') return;
      // Set back to pending, so the new link stays in progress instead of ending at once with the
      // old status. The earlier error must be gone as well.
      functions.fetchLinkStatus.mockResolvedValue({ status: 'pending' });
      await controller.account.retryReadiness();
      expect(state()).toMatchObject({ stage: { step: 'linking' }, flowError: null });
    },
  );
});
