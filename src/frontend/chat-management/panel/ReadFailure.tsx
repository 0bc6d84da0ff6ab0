import { Button, EmptyState } from '../../foundation/ui';

/** Shown for content that failed to load, which must not look like an empty list or a disabled setting. */
export function ReadFailure({ onRetry }: { onRetry(): unknown }) {
  return (
    <EmptyState compact tone="error" title="Couldn't read this from Telegram.">
      <Button size="sm" variant="secondary" onClick={() => void onRetry()}>
        Try again
      </Button>
    </EmptyState>
  );
}
