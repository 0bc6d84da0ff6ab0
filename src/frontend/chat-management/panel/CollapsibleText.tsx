import { type ReactNode, useState } from 'react';
import { classNames } from '../../foundation/ui';
import styles from './CollapsibleText.module.css';

/** A long text starts cut off after three lines. A short one is never cut, since it cannot be expanded. */
export function CollapsibleText({ isLong, children }: { isLong: boolean; children: ReactNode }) {
  const [isExpanded, setExpanded] = useState(false);
  return (
    <>
      <div dir="auto" className={classNames(styles.text, isLong && !isExpanded && styles.collapsed)}>
        {children}
      </div>
      {isLong && (
        <button
          type="button"
          className={styles.toggle}
          aria-expanded={isExpanded}
          onClick={() => setExpanded(!isExpanded)}
        >
          {isExpanded ? 'Less' : 'More'}
        </button>
      )}
    </>
  );
}
