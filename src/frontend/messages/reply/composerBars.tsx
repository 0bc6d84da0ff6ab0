import type { ReactNode } from 'react';
import type * as Td from 'tdlib-types';
import { Close, Edit } from '../../foundation/icons';
import styles from './composerBars.module.css';
import { ReplyPreview } from './ReplyPreview';

interface ComposerReplyBarProps {
  /** Null while it loads. */
  replyMessage: Td.message | null;
  /** The message can't be loaded. */
  isMissing?: boolean;
  onCancel(): void;
}

/** Shown above the composer while the user replies. */
export function ComposerReplyBar({ replyMessage, isMissing, onCancel }: ComposerReplyBarProps) {
  return (
    <Bar closeTitle="Cancel reply" onClose={onCancel}>
      <ReplyPreview replyMessage={replyMessage} isMissing={isMissing} fullWidth isAnnounced />
    </Bar>
  );
}

/** Shown above the composer while a sent message is edited. */
export function EditMessageBar({ text, onEditCancel }: { text: string; onEditCancel(): void }) {
  return (
    <Bar isEdit closeTitle="Cancel editing" onClose={onEditCancel}>
      <div className={styles.lines}>
        <span className={styles.heading}>Edit message</span>
        <span className={styles.text} dir="auto">
          {text}
        </span>
      </div>
    </Bar>
  );
}

interface WaitingTextBarProps {
  heading: string;
  text: string;
  onContinue(): void;
  onDiscard(): void;
}

/** An unfinished text that the composer does not show now; a click continues it. */
export function WaitingTextBar({ heading, text, onContinue, onDiscard }: WaitingTextBarProps) {
  return (
    <Bar isEdit closeTitle="Discard" onClose={onDiscard}>
      <button type="button" className={styles.lines} onClick={() => onContinue()}>
        <span className={styles.heading}>{heading}</span>
        <span className={styles.text} dir="auto">
          {text}
        </span>
      </button>
    </Bar>
  );
}

function Bar(props: { isEdit?: boolean; closeTitle: string; onClose(): void; children: ReactNode }) {
  return (
    <div className={styles.bar}>
      {props.isEdit && <Edit size={20} className={styles.icon} />}
      {props.children}
      <button
        type="button"
        className={styles.close}
        aria-label={props.closeTitle}
        onClick={() => props.onClose()}
      >
        <Close size={18} />
      </button>
    </div>
  );
}
