/*
 * Tests the start screen against a hand-driven account, so that the order of the answer and the
 * announcements is under the test's control. openScreen renders the screen and returns the
 * controls; the single test then walks through a late answer, a reset and the unmounting.
 */
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { StartScreen, type StartScreenProps } from './StartScreen';

type Account = StartScreenProps['account'];
type Startup = Awaited<ReturnType<Account['getStartup']>>;

afterEach(cleanup);

const locked = { state: 'locked', reason: 'identity-pending' } as const;
const ada = { id: 7, first_name: 'Ada', last_name: 'Moreau' };

/**
 * By default the account is locked, with no profile and not ready; a test names only what differs.
 */
function startup(revision: number, change: Partial<Startup> = {}): Startup {
  return { revision, lifecycle: locked, profile: null, ready: false, ...change };
}

/** Shows the screen; the test decides when the main process answers and what it announces. */
function openScreen() {
  // Placeholders until the screen mounts and its effect calls the account, which puts the real
  // functions here. The returned controls read these variables when called, not when created.
  let answer: (startup: Startup) => void = () => {};
  let announce: Parameters<Account['onStartupChanged']>[0] = () => {};
  const unsubscribe = vi.fn();
  const account: Account = {
    getStartup: () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
    onStartupChanged(listener) {
      announce = listener;
      return unsubscribe;
    },
  };
  const { unmount } = render(<StartScreen account={account} />);
  return {
    // The asynchronous act lets the promise callbacks and the state update finish before the next
    // expectation.
    answer: (state: Startup) => act(async () => answer(state)),
    announce: (state: Startup) => act(async () => announce(state)),
    shown: () => [screen.getByRole('heading').textContent, screen.getByRole('status').textContent],
    unmount,
    unsubscribe,
  };
}

it('greets whose account is open, and follows the newest state whichever way it comes', async () => {
  const { answer, announce, shown, unmount, unsubscribe } = openScreen();
  expect(shown()).toEqual(['Zulvo', 'Starting…']);

  await announce(startup(3, { lifecycle: { state: 'active' }, profile: ada, ready: true }));
  // Revision 2 arrives after revision 3 and must not undo the greeting.
  await answer(startup(2));
  expect(shown()).toEqual(['Hello, Ada', 'Your account is open.']);

  await announce(startup(4, { lifecycle: { state: 'resetting' } }));
  expect(shown()).toEqual(['Zulvo', 'The account is being cleared from this device.']);
  unmount();
  expect(unsubscribe).toHaveBeenCalledOnce();
});
