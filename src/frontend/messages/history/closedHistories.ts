import { registerReset } from '../../foundation/stores';
import { changeHistoryEntries, onTelegramUpdate } from '../../telegram/data';
import { applyUpdate } from './messageUpdates';

let stop: (() => void) | undefined;

/**
 * Keeps the cached histories of closed chats up to date, so that a reopened chat shows no deleted messages, and none as
 * still being sent.
 */
export function followClosedHistories(): void {
  stop ??= onTelegramUpdate(
    [
      'updateDeleteMessages',
      'updateMessageContent',
      'updateMessageEdited',
      'updateMessageIsPinned',
      'updateMessageSendSucceeded',
      'updateMessageSendFailed',
    ],
    'all',
    (update) => changeHistoryEntries((messages) => applyUpdate(messages, update, false)),
  );
}

registerReset('cache', () => {
  stop?.();
  stop = undefined;
});
