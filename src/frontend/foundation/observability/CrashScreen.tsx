/*
 * Fills the page with a failure message and offers two actions, reloading the window and copying
 * support information. Both can be replaced through props. Copying goes through local state:
 * `isCopying` blocks the button while the copy runs, and `status` then carries the outcome into a
 * live region.
 */
import { useId, useState } from 'react';
import { Button, GradientSurface, Text } from '../ui';
import styles from './CrashScreen.module.css';

export interface CrashScreenProps {
  onReload?: () => void;
  /** Copies the information that support needs to the clipboard. */
  onCopySupportInformation?: () => Promise<unknown>;
}

/** Replaces the whole page when its root component has failed. */
export function CrashScreen({
  onReload = () => window.location.reload(),
  onCopySupportInformation = () => window.observability.copyDebugInfo(),
}: CrashScreenProps) {
  const titleId = useId();
  const [isCopying, setIsCopying] = useState(false);
  // Starts empty so that the status element is already in the page when its text arrives; screen
  // readers may miss a live region inserted together with its text.
  const [status, setStatus] = useState('');

  const copy = async () => {
    setIsCopying(true);
    try {
      // Called inside the `try` so that a synchronous throw, as when `window.observability` is
      // undefined, shows the same message as a rejected copy.
      await onCopySupportInformation();
      setStatus('Support information copied. Share it when contacting support.');
    } catch {
      setStatus('Could not copy support information. Please try again.');
    } finally {
      setIsCopying(false);
    }
  };

  return (
    <main aria-labelledby={titleId} className={styles.screen}>
      <GradientSurface className={styles.card}>
        <Text as="h1" variant="h2" id={titleId}>
          Zulvo ran into a problem
        </Text>
        <Text>Reload this window to try again. If the problem continues, quit and reopen Zulvo.</Text>
        <Text variant="body-small" color="secondary">
          Unsaved changes in this window may be lost when you reload.
        </Text>
        <div className={styles.actions}>
          <Button onClick={onReload}>Reload window</Button>
          <Button variant="secondary" disabled={isCopying} onClick={copy}>
            {isCopying ? 'Copying…' : 'Copy support information'}
          </Button>
        </div>
        <Text as="p" variant="details" color="secondary" role="status" className={styles.status}>
          {status}
        </Text>
      </GradientSurface>
    </main>
  );
}
CrashScreen.displayName = 'CrashScreen';
