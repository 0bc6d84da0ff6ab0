import type { ReactNode } from 'react';
import { Dialog } from '../../foundation/ui';
import styles from './dialogs.module.css';

/** What the dialogs that delete messages ask of their host. */
export interface DeletionProps {
  isOpen: boolean;
  onClose: () => void;
  chatTitle: string;
  /** The host's request is under way: everything is disabled. */
  isConfirming?: boolean;
  /** Why it failed. */
  error?: string | null;
}

interface DeletionDialogProps extends DeletionProps {
  title: string;
  /** The question up to the chat's title. */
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
