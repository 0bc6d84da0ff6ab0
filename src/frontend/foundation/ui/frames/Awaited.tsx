import { type ReactNode, useEffect, useState } from 'react';
import styles from './Awaited.module.css';

/** Later than nearly every answer. */
const LONGEST_WAIT_MS = 1000;

interface AwaitedProps {
  isLoading: boolean;
  children?: ReactNode;
}

/**
 * For content of unknown height that loads later than what stands around it. What follows in the same parent appears
 * together with it, after a second at the latest, so that nothing is pushed away from the pointer.
 */
export function Awaited({ isLoading, children }: AwaitedProps) {
  const [isOver, setOver] = useState(false);
  if (!isLoading && !isOver) setOver(true); // for good: what has appeared must not vanish for a later read
  useEffect(() => {
    const timer = setTimeout(() => setOver(true), LONGEST_WAIT_MS);
    return () => clearTimeout(timer);
  }, []);
  return isOver ? children : <div hidden className={styles.awaited} />;
}
