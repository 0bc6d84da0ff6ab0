import type { ReactNode } from 'react';
import { Dialog } from '../../foundation/ui';
import styles from './dialogs.module.css';

/** The shared props of the dialogs that delete messages. */
export interface DeletionProps {
  isOpen: boolean;
  onClose: () => void;
  chatTitle: string;
  /** The caller's request is running: everything is disabled. */
  isConfirming?: boolean;
  /** Why the request failed. */
  error?: string | null;
}

interface DeletionDialogProps extends DeletionProps {
  title: string;
  /** The part of the question before the chat's title. */
  question: string;
  onDelete: () => void;
  children: ReactNode;
}

export function DeletionDialog({
  question,
  chatTitle,
  isConfirming,
  onDelete,
  ...dialog
}: DeletionDialogProps) {
  return (
    <Dialog
      {...dialog}
      size="sm"
      description={
        <div className={styles.text}>
          <p>
            {question} <strong dir="auto">{chatTitle}</strong>?
          </p>
          <p>This action cannot be undone.</p>
        </div>
      }
      busy={isConfirming}
      submitLabel="Delete"
      submitVariant="danger"
      onSubmit={onDelete}
    />
  );
}
