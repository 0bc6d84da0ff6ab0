import type { ReactNode } from 'react';
import { Text } from '../layout/Text';
import styles from './TwoColumnPicker.module.css';

/** Keeps the last row of a virtualised list off the end of its column. */
export const virtualListParts = { Footer: () => <div className={styles.end} /> };

export function EmptyMessage({ children }: { children: ReactNode }) {
  return (
    <Text as="div" variant="details" color="secondary" className={styles.empty}>
      {children}
    </Text>
  );
}
