import { VisuallyHidden } from 'radix-ui';
import type { ReactNode } from 'react';
import styles from './SpokenText.module.css';

/** Words for screen readers only, where others see from the layout, a picture or a colour what is meant. */
export function SpokenText({ children }: { children: ReactNode }) {
  return <VisuallyHidden.Root className={styles.spoken}>{children}</VisuallyHidden.Root>;
}
