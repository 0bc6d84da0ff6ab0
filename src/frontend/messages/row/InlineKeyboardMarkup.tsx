import type * as Td from 'tdlib-types';
import styles from './Row.module.css';

export interface InlineKeyboardState {
  /** The key of the button that waits for a response. */
  pendingButtonId: string | null;
  onButtonClick(messageId: number, button: Td.inlineKeyboardButton, key: string): void;
}

const inlineButtonKey = (messageId: number, row: number, column: number) => `${messageId}:${row}:${column}`;

interface InlineKeyboardMarkupProps {
  messageId: number;
  rows: readonly (readonly Td.inlineKeyboardButton[])[];
  state: InlineKeyboardState;
}

/** A bot's buttons under its message. */
export function InlineKeyboardMarkup({ messageId, rows, state }: InlineKeyboardMarkupProps) {
  return rows.map((buttons, row) => (
    <div key={inlineButtonKey(messageId, row, 0)} className={styles.keyRow}>
      {buttons.map((button, column) => {
        const key = inlineButtonKey(messageId, row, column);
        const isPending = key === state.pendingButtonId;
        return (
          <button
            key={key}
            type="button"
            className={styles.key}
            disabled={isPending}
            onClick={() => state.onButtonClick(messageId, button, key)}
          >
            {isPending ? '…' : button.text}
          </button>
        );
      })}
    </div>
  ));
}
