import { useState } from 'react';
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
        return (
          <InlineKey
            key={key}
            button={button}
            isPending={key === state.pendingButtonId}
            onClick={() => state.onButtonClick(messageId, button, key)}
          />
        );
      })}
    </div>
  ));
}

interface InlineKeyProps {
  button: Td.inlineKeyboardButton;
  isPending: boolean;
  onClick(): void;
}

/** One place of the keyboard. */
function InlineKey({ button, isPending, onClick }: InlineKeyProps) {
  const [last, setLast] = useState({ button, useCount: 0 });
  if (button !== last.button)
    setLast({ button, useCount: last.useCount + (isSameButton(last.button, button) ? 0 : 1) });
  return (
    // A press aimed at the former button must not reach the one that the bot has put in its place.
    <button key={last.useCount} type="button" className={styles.key} disabled={isPending} onClick={onClick}>
      {isPending ? '…' : button.text}
    </button>
  );
}

/** A counter changes its text, and "Next" what it sends. */
const isSameButton = (a: Td.inlineKeyboardButton, b: Td.inlineKeyboardButton) =>
  a.text === b.text || JSON.stringify(a.type) === JSON.stringify(b.type);
