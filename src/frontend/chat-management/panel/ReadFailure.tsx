import { Button, EmptyState } from '../../foundation/ui';

/** Stands in for what could not be read, which must not look like an empty list or a setting that is off. */
export function ReadFailure({ onRetry }: { onRetry(): unknown }) {
  return (
    <EmptyState compact tone="error" title="Couldn't read this from Telegram.">
      <Button size="sm" variant="secondary" onClick={() => void onRetry()}>
        Try again
      </Button>
    </EmptyState>
  );
}
