import type { ReactNode } from 'react';
import { Warning } from '../../foundation/icons';
import { Spinner, Text } from '../../foundation/ui';
import styles from './WindowNotice.module.css';

interface WindowNoticeProps {
  title: string;
  /** True while something is in progress, false for an error. */
  busy?: boolean;
  children?: ReactNode;
}

/** A message that replaces the window's content. */
export function WindowNotice({ title, busy = false, children }: WindowNoticeProps) {
  return (
    <main className={styles.notice}>
      {busy ? (
        <Spinner size={32} />
      ) : (
        <span className={styles.glyph}>
          <Warning size={28} />
        </span>
      )}
      <Text as="p" variant="h4" role={busy ? 'status' : 'alert'}>
        {title}
      </Text>
      {children}
    </main>
  );
}
