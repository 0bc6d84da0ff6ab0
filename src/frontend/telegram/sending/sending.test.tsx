/*
 * Drives the status icon and the upload bar through a scripted bridge, which supplies Telegram's
 * updates and answers and records the requests. The tests of failed sends render a status first,
 * because mounting it starts the listener that later updates reach. They then move a fake clock or
 * click, and mostly check the button's label and disabled state, which is what a user would
 * notice.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { runResets } from '../../foundation/stores';
import { passTime, scriptBridge } from '../../foundation/testing';
import { useFailedSendsStore } from './failedSends';
import { MessageStatusIcon } from './MessageStatusIcon';
import { UploadProgressBar } from './UploadProgressBar';

const bridge = scriptBridge();

// Retry deadlines are compared with `Date.now()`, so the clock has to be faked along with the
// timers.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

describe('a failed send', () => {
  // By default a failure that may be retried at once; each test overrides just the state it is
  // about.
  const failed = (state: Partial<Td.messageSendingStateFailed> = {}, id = 5) =>
    ({
      id,
      chat_id: 1,
      sending_state: { _: 'messageSendingStateFailed', can_retry: true, retry_after: 0, ...state },
    }) as Td.message;
  const status = (...messages: Td.message[]) => <MessageStatusIcon isRead={false} messages={messages} />;
  const button = () => screen.getByRole<HTMLButtonElement>('button');
  const shown = () => [button().getAttribute('aria-label'), button().disabled ? 'disabled' : 'enabled'];

  it("counts down Telegram's waiting time, which telling the failure again does not prolong", async () => {
    const message = failed({ retry_after: 3 });
    render(status(message));
    for (const seconds of [3, 2, 1]) {
      expect(shown()).toEqual([`Failed to send. Retry in ${seconds}s`, 'disabled']);
      // Repeats the same failure every second. If that made a new entry, the deadline would move
      // and the label would stay at 3s.
      bridge.emitUpdate({ _: 'updateChatLastMessage', chat_id: 1, last_message: message });
      await passTime(1000);
    }
    expect(shown()).toEqual(['Failed to send. Retry', 'enabled']);
    // The countdown must not leave a timer running once it has reached zero.
    expect(vi.getTimerCount()).toBe(0);
  });

  it('counts from the failure, not from the moment that its row shows', async () => {
    // Not failed yet: this render installs the listener, so the failure is recorded when its
    // update arrives.
    const { rerender } = render(status({ id: 4, chat_id: 1 } as Td.message));
    bridge.emitUpdate({
      _: 'updateMessageSendFailed',
      old_message_id: 4,
      message: failed({ retry_after: 10 }),
    });
    // 8 of the 10 seconds pass before the row gets the failed message, which leaves 2.
    await passTime(8000);
    rerender(status(failed({ retry_after: 10 })));
    expect(shown()).toEqual(['Failed to send. Retry in 2s', 'disabled']);
  });

  it.each([{ can_retry: false }, { need_another_sender: true }, { need_another_reply_quote: true }])(
    'cannot be retried with %j',
    (state) => {
      render(status(failed(state)));
      expect(shown()).toEqual(['Failed to send', 'disabled']);
    },
  );

  it('is sent again once, without pressing its row, and then stops showing as failed', async () => {
    bridge.answerTelegram('resendMessages', { messages: [{ id: 6 }] });
    const onRowClick = vi.fn();
    render(
      <li onClick={onRowClick} onKeyDown={onRowClick}>
        {status(failed())}
      </li>,
    );
    const retry = button();
    // Both clicks happen within one `act`, before the button is shown as disabled, so the second
    // must be stopped by the entry's `isRetrying`.
    act(() => {
      retry.click();
      retry.click();
    });
    await passTime();
    expect(shown()).toEqual(['Retrying…', 'disabled']);
    expect(bridge.telegramCalls('resendMessages')).toEqual([{ chat_id: 1, message_ids: [5], quote: null }]);
    expect(onRowClick).not.toHaveBeenCalled();

    // The row still holds the failed message 5. Its button goes because the outcome is also
    // recorded under the old id, without a sending state.
    bridge.emitUpdate({ _: 'updateMessageSendSucceeded', old_message_id: 5, message: { id: 9, chat_id: 1 } });
    expect(screen.queryByRole('button')).toBeNull();
  });

  // A null in the answer and a rejected request both leave the message without a result, so they
  // end in the same error.
  it.each([{ messages: [null] }, { error: 'FLOOD_WAIT' }])('may be tried again after %j', async (answer) => {
    bridge.answerTelegram('resendMessages', answer);
    render(status(failed()));
    fireEvent.click(button());
    await passTime();
    expect(shown()).toEqual(['Retry failed. Try again. Retry', 'enabled']);
  });

  it('shows for an album as long as any of its messages failed, and sends all of those again together', async () => {
    // Answers match the request by position. The ids are sent in ascending order, so 5 gets the
    // new message and 7 gets the null.
    bridge.answerTelegram('resendMessages', { messages: [{ id: 16 }, null] });
    const album = [failed({}, 7), { id: 6, chat_id: 1 } as Td.message, failed({}, 5)];
    render(status(...album));
    fireEvent.click(button());
    await passTime();
    expect(bridge.telegramCalls('resendMessages')).toMatchObject([{ message_ids: [5, 7] }]);
    // Message 5 is settled now, but the refused 7 keeps the album's button and its error.
    bridge.emitUpdate({ _: 'updateMessageSendSucceeded', old_message_id: 5, message: { id: 9, chat_id: 1 } });
    expect(shown()).toEqual(['Retry failed. Try again. Retry', 'enabled']);
  });

  it('is forgotten at a sign-out, although its row still shows and its retry fails later', async () => {
    render(status(failed()));
    fireEvent.click(button());
    // Clears the entries while the retry is still running; its later failure finds no entry and
    // must not bring one back.
    act(() => runResets('telegram'));
    await passTime();
    expect([useFailedSendsStore.getState().entries, bridge.isListening('tdlib-update')]).toEqual([{}, false]);
  });
});

it("shows the upload of a photo's largest size until it is complete", () => {
  const file = (id: number, remote: Partial<Td.remoteFile>) => ({ id, size: 0, expected_size: 500, remote });
  const message = {
    sending_state: { _: 'messageSendingStatePending' },
    content: { _: 'messagePhoto', photo: { sizes: [{ photo: file(1, {}) }, { photo: file(2, {}) }] } },
  } as Td.message;
  render(<UploadProgressBar messages={[message]} />);

  bridge.emitUpdate({ _: 'updateFile', file: file(2, { is_uploading_active: true, uploaded_size: 200 }) });
  // The smaller size is fully uploaded but must not count: 200 of the 500 bytes of file 2 make
  // 40%.
  bridge.emitUpdate({ _: 'updateFile', file: file(1, { is_uploading_active: true, uploaded_size: 500 }) });
  expect(screen.getByRole('progressbar', { name: 'Message upload progress' }).ariaValueNow).toBe('40');
  expect(screen.getByText('40% uploaded')).toBeTruthy();

  // The message is still pending here, so the finished upload alone removes the bar.
  bridge.emitUpdate({ _: 'updateFile', file: file(2, { is_uploading_completed: true }) });
  expect(screen.queryByRole('progressbar')).toBeNull();
});
