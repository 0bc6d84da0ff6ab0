/*
 * Checks the frame's pure helpers with tables of cases, and its components through rendered pages
 * and roles as a screen reader would find them. Store updates go through `act`, so the page has
 * rerendered before the next query. Calls to the backend go through the shared `bridge`, which is
 * told to fail or answer and records what was sent.
 */
import { act, renderHook, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it, onTestFinished, vi } from 'vitest';
import { SignedIn } from '../../foundation/session/testing';
import { useBulkMembershipJobsStore } from '../../foundation/stores';
import { renderInPage, scriptBridge } from '../../foundation/testing';
import { FeedbackButton } from './FeedbackButton';
import { NavigationRail } from './NavigationRail';
import { buildTopSlots, findActiveIndex, indicatorOffsetOf } from './navigationSlots';
import { OperationReportsButton } from './OperationReportsButton';
import { type BackgroundWork, summarizeOperations } from './operationSummary';
import { useDelayedVisibility } from './useDelayedVisibility';

const bridge = scriptBridge();

// With two entries the slots are item, separator, item. For "/" the second entry is active: 4 +
// (48 + 6) + (1 + 6) = 65. A route below "/organizations" stays at the top space of 4, and
// "/settings" matches nothing because "/" is not treated as a prefix.
it.each([
  ['/', 65],
  ['/organizations/members', 4],
  ['/settings', null],
])('puts the rail’s indicator for %s at %s', (route, offset) => {
  const items = ['/organizations', '/'].map((path) => ({ key: path, title: path, path, onClick() {} }));
  expect(indicatorOffsetOf(buildTopSlots(items.length), findActiveIndex(items, route))).toBe(offset);
});

const job = (status: string, failedAssignments = 0) => ({ status, action: 'remove', failedAssignments });

// The second row shows that a cancelled job's failures set `hasFailures` without adding to the
// badge. In the last row two active stages make the tooltip, and the stuck workflow brings the
// badge to 3.
it.each<[Partial<BackgroundWork>, tooltip: string, badge: number, hasFailures: boolean]>([
  [{ jobs: [job('paused')] }, '1 operation paused or waiting', 1, false],
  [{ jobs: [job('completed', 2), job('cancelled', 1)] }, 'Operation reports', 1, true],
  [{ jobs: [job('running')] }, 'Offboarding subgroup member', 1, false],
  [{ progress: [{ label: 'Adding chats' }] }, 'Adding chats', 0, false],
  [
    { workflows: [{ stage: 'queued' }, { stage: 'repair' }, { stage: 'needs_attention' }] },
    '2 operations running',
    3,
    true,
  ],
])('sums up the work %j as "%s"', (work, tooltip, badge, hasFailures) => {
  expect(
    summarizeOperations({ workflows: [], progress: [], jobs: [], repairReports: [], ...work }),
  ).toMatchObject({ tooltip, badge, hasFailures });
});

it('says before signing out what it leaves undone', async () => {
  renderInPage(
    <SignedIn>
      <NavigationRail />
    </SignedIn>,
  );
  await userEvent.click(screen.getByRole('button', { name: 'Sign Out' }));
  screen.getByText('You will be signed out of Zulvo on this device.');
  // A paused job counts as unfinished too, although nothing is running at that moment.
  act(() => useBulkMembershipJobsStore.setState({ jobs: [job('paused') as never] }));
  screen.getByText(/Operations that are still running in your chats will not be finished\.$/);
  // Dispatching the event does not change `navigator.onLine`, so the getter is mocked before the
  // event is sent.
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  act(() => void window.dispatchEvent(new Event('offline')));
  screen.getByText(/You are offline: your sessions will stay open/);
});

it('tells a screen reader of failed operations, when they fail and at the button', () => {
  renderInPage(<OperationReportsButton />);
  act(() => useBulkMembershipJobsStore.setState({ jobs: [job('completed', 2) as never] }));
  // The two failed assignments belong to one job, and the badge counts jobs, hence 1.
  const news = 'Operation reports: 1, with failures';
  expect(screen.getByText(news).closest('[aria-live="polite"]')).not.toBeNull();
  // The job has completed, so no label is added to the button's name.
  const button = screen.getByRole('button', { name: 'Open operation reports' });
  expect(button.getAttribute('aria-description')).toBe(news);
});

it('never shows the ring for a moment of work, and never for only a moment', () => {
  vi.useFakeTimers();
  // Runs even if an expectation fails, so that the fake clock does not leak into later tests.
  onTestFinished(() => void vi.useRealTimers());
  const { result, rerender } = renderHook(useDelayedVisibility, { initialProps: false });
  const hold = (isWanted: boolean, ms: number) => {
    rerender(isWanted);
    act(() => void vi.advanceTimersByTime(ms));
    return result.current;
  };
  // 249 ms is one short of the delay, so nothing shows and the second step cancels the timer. In
  // the third step the ring appears after 250 ms and has been up for 50 when the flag drops. That
  // leaves 750 - 50 = 700 ms: still shown after 699, gone after one more.
  expect([hold(true, 249), hold(false, 500), hold(true, 300), hold(false, 699), hold(false, 1)]).toEqual([
    false,
    false,
    true,
    true,
    false,
  ]);
});

it('keeps feedback that could not be sent, sends it trimmed, and starts empty the next time', async () => {
  Object.assign(Element.prototype, { scrollIntoView() {}, hasPointerCapture: () => false });
  const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }));
  // The first attempt fails; the answer is replaced only after the error has appeared.
  bridge.fail('feedback:submit', 'ACCOUNT_IDENTITY_PENDING');
  renderInPage(
    <SignedIn>
      <FeedbackButton />
    </SignedIn>,
  );
  await press('Send beta feedback');
  await userEvent.click(screen.getByRole('combobox', { name: 'Feedback category' }));
  await userEvent.click(screen.getByRole('option', { name: 'Idea' }));
  await userEvent.type(screen.getByLabelText('Feedback title'), ' Tabs ');
  await userEvent.type(screen.getByLabelText('Feedback details'), 'Please ');
  await press('Send');
  await screen.findByText('Could not send your feedback. Please try again.');
  bridge.answer('feedback:submit', { feedbackId: 'f1' });
  await press('Send');
  await press('Done');
  // Index 1 is the second attempt, since the failed one is recorded as well. Nothing was retyped
  // in between, which proves that the form kept its contents.
  expect(bridge.calls('feedback:submit')[1]).toEqual({ category: 'IDEA', title: 'Tabs', message: 'Please' });
  await press('Send beta feedback');
  expect(screen.getByLabelText<HTMLInputElement>('Feedback title').value).toBe('');
});

// Rendered without `SignedIn`, so the dialog must offer a mail link and no form.
it('names the support address to somebody who is not signed in, whose feedback could not be sent', async () => {
  renderInPage(<FeedbackButton />);
  await userEvent.click(screen.getByRole('button', { name: 'Send beta feedback' }));
  expect(screen.getByRole('link').getAttribute('href')).toMatch(/^mailto:.+@/);
  expect(screen.queryByLabelText('Feedback details')).toBeNull();
});
