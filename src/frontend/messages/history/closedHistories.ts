import { registerReset } from '../../foundation/stores';
import { changeHistoryEntries, onTelegramUpdate } from '../../telegram/data';
import { applyUpdate } from './messageUpdates';

let stop: (() => void) | undefined;

/**
 * Keeps the cached histories of closed chats up to date, so that a reopened chat shows no deleted messages.
 */
export function followClosedHistories(): void {
  stop ??= onTelegramUpdate(
    ['updateDeleteMessages', 'updateMessageContent', 'updateMessageEdited', 'updateMessageIsPinned'],
    'all',
    (update) => changeHistoryEntries((messages) => applyUpdate(messages, update, false)),
  );
}

registerReset('cache', () => {
  stop?.();
  stop = undefined;
});
