/*
 * Renders the bars and notices that stand in for the composer or beside it: joining, muting,
 * starting a bot, unblocking, and a bot's keyboard. Most of them only show their props and report
 * clicks to the caller, which decides when they appear. Two do more: the blocked notice sends its
 * own request, and the keyboard remembers whether it is collapsed and which key was tapped last.
 */
import { useRef, useState } from 'react';
import type * as Td from 'tdlib-types';
import { Close } from '../../../foundation/icons';
import { logFailureAs } from '../../../foundation/observability';
import { Button } from '../../../foundation/ui';
import { setSenderBlockList } from '../../../telegram/data';
import styles from './ChatFooter.module.css';

/**
 * The mode decides which other props exist, so a caller cannot pass a join error to the mute bar,
 * for example.
 */
type JoinOrMuteBarProps =
  | { mode: 'join'; isChannel: boolean; pending: boolean; error: string | null; onJoin(): void }
  | { mode: 'requested' }
  | { mode: 'mute'; isMuted: boolean; onToggleMute(): void };

export function JoinOrMuteBar(props: JoinOrMuteBarProps) {
  // Returning here leaves only "join" and "mute" for the markup below, where everything that is
  // not "join" is the mute button.
  if (props.mode === 'requested') {
    return (
      <p role="status" className={styles.notice}>
        Your request to join was sent. An administrator will decide.
      </p>
    );
  }
  return (
    <div className={styles.bar} data-testid="chat-join-bar" data-mode={props.mode}>
      {props.mode === 'join' ? (
        <>
          <Button className={styles.action} disabled={props.pending} onClick={props.onJoin}>
            {props.pending ? 'Joining…' : props.isChannel ? 'Join Channel' : 'Join Group'}
          </Button>
          {props.error && (
            <p role="alert" className={styles.error}>
              {props.error}
            </p>
          )}
        </>
      ) : (
        <Button variant="secondary" className={styles.action} onClick={props.onToggleMute}>
          {props.isMuted ? 'Unmute' : 'Mute'}
        </Button>
      )}
    </div>
  );
}

export function StartBotButton({ onStart }: { onStart(): void }) {
  return (
    <div className={styles.bar}>
      <Button className={styles.action} onClick={() => onStart()}>
        Start
      </Button>
    </div>
  );
}

/** Disappears when the chat reports that the user is no longer blocked. */
export function BlockedNotice({ userId }: { userId: number }) {
  // A null block list takes the user off the list. Nothing is changed locally: the notice stays
  // until the chat itself changes, so after a failure, which is only logged, the button can be
  // pressed again.
  function unblock() {
    setSenderBlockList({ senderId: { _: 'messageSenderUser', user_id: userId }, blockList: null }).catch(
      logFailureAs('Failed to unblock user:'),
    );
  }
  return (
    <div className={styles.notice}>
      <div className={styles.noticeText}>
        <p className={styles.noticeTitle}>This user is blocked</p>
        <p>You won't receive messages from this user until you unblock them.</p>
      </div>
      <Button variant="secondary" size="sm" onClick={unblock}>
        Unblock User
      </Button>
    </div>
  );
}

export function CannotSendNotice() {
  return <p className={styles.notice}>You can't send messages in this group</p>;
}

/**
 * The markup together with its message's id, which tells one keyboard from the next even when
 * their keys look alike.
 */
export interface ReplyKeyboard {
  /** The message that contains the keyboard. */
  messageId: number;
  markup: Td.replyMarkupShowKeyboard;
}

/**
 * With text, the composer stays in view below this notice, hence the extra sentence about what was
 * written.
 */
export function DeletedTopicNotice({ hasText }: { hasText: boolean }) {
  return (
    <p role="status" className={styles.notice}>
      This topic was deleted.
      {hasText && " What you have written stays here until you leave, but can't be sent."}
    </p>
  );
}

interface ReplyKeyboardToggleProps {
  keyboard: ReplyKeyboard;
  onButtonTap(button: Td.keyboardButton): void;
  onHide(): void;
}

/** A bot's own keyboard, which can be collapsed or closed. */
export function ReplyKeyboardToggle({ keyboard, onButtonTap, onHide }: ReplyKeyboardToggleProps) {
  // Kept outside the element keyed by message, so a keyboard that arrives while this one is
  // collapsed starts collapsed too.
  const [isCollapsed, setIsCollapsed] = useState(false);
  // A ref, because remembering the last key changes nothing on screen and needs no render.
  const lastTapped = useRef<Td.keyboardButton>(null);
  /** A double click sends once. */
  const tap = (button: Td.keyboardButton, clickCount: number) => {
    // The count is the click event's `detail`: 1 and then 2 for a double click, and 0 for a press
    // by keyboard. Two quick clicks on one key pass with 1 and stop at 2. A quick second click
    // that lands on a different key also has 2, but passes because the button differs. Buttons are
    // compared as objects, so two keys with the same text remain distinct.
    if (clickCount < 2 || button !== lastTapped.current) onButtonTap(button);
    lastTapped.current = button;
  };
  return (
    <div className={styles.keyboard}>
      <div className={styles.keyboardTools}>
        <button type="button" aria-expanded={!isCollapsed} onClick={() => setIsCollapsed(!isCollapsed)}>
          {isCollapsed ? 'Show keyboard' : 'Hide keyboard'}
        </button>
        <button type="button" aria-label="Close keyboard" onClick={() => onHide()}>
          <Close size={16} />
        </button>
      </div>
      {!isCollapsed && (
        // Keyed by the message, so that a key does not take the place and the focus of another keyboard's.
        <div key={keyboard.messageId} className={styles.keyRows}>
          {keyboard.markup.rows.map((row, rowIndex) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a key is known by its place alone.
            <div key={rowIndex} className={styles.keyRow}>
              {row.map((button, column) => (
                <Button
                  // biome-ignore lint/suspicious/noArrayIndexKey: a key is known by its place alone.
                  key={column}
                  variant="secondary"
                  size="sm"
                  fullWidth
                  onClick={({ detail }) => tap(button, detail)}
                >
                  {button.text}
                </Button>
              ))}
            </div>
          ))}
        </div>
      )}
    </div>
  );
}
