import { Snackbar } from '../../foundation/ui';

interface NoticeSnackbarProps {
  open: boolean;
  message: string | null | undefined;
  severity: 'error' | 'warning' | 'info';
  /** Called when the time is up or the close button was clicked. */
  onClose: () => void;
}

const NOTICE_DURATION_MS = 6000;

/** A temporary notice in the conversation. Each new message is shown for the full time. */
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
