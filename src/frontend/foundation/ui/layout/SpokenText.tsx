import { VisuallyHidden } from 'radix-ui';
import type { ReactNode } from 'react';
import styles from './SpokenText.module.css';

interface SpokenTextProps {
  /** Has a screen reader say the text whenever it changes, not only where it stands. */
  isLive?: boolean;
  children: ReactNode;
}

/** Words for screen readers only, where others see from the layout, a picture or a colour what is meant. */
export function SpokenText({ isLive, children }: SpokenTextProps) {
  return (
    <VisuallyHidden.Root className={styles.spoken} aria-live={isLive ? 'polite' : undefined}>
      {children}
    </VisuallyHidden.Root>
  );
}
