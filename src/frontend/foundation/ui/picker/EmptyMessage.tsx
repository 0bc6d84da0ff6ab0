/*
 * Renders its children as secondary detail text in a `div`, which may hold block elements too.
 */
import type { ReactNode } from 'react';
import { Text } from '../layout/Text';
import styles from './TwoColumnPicker.module.css';

export function EmptyMessage({ children }: { children: ReactNode }) {
  return (
    <Text as="div" variant="details" color="secondary" className={styles.empty}>
      {children}
    </Text>
  );
}
