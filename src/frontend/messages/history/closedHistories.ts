import { registerReset } from '../../foundation/stores';
import { changeHistoryEntries, onTelegramUpdate } from '../../telegram/data';
import { applyUpdate } from './messageUpdates';

let stop: (() => void) | undefined;

/** Keeps what is remembered of closed chats true to Telegram, so that a reopened one shows nothing that is gone. */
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
