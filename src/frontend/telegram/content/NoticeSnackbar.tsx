import { Snackbar } from '../../foundation/ui';

export interface NoticeSnackbarProps {
  open: boolean;
  message: string | null | undefined;
  severity: 'error' | 'warning' | 'info';
  /** The time is over, or the close button was pressed. */
  onClose: () => void;
}

const NOTICE_DURATION_MS = 6000;

/** A passing notice of the conversation. A new message gets its full time. */
export function NoticeSnackbar({ open, message, severity, onClose }: NoticeSnackbarProps) {
  return (
    <Snackbar
      key={message}
      isOpen={open}
      severity={severity}
      duration={NOTICE_DURATION_MS}
      placement="end"
      onClose={onClose}
    >
      {message}
    </Snackbar>
  );
}
