import type { ComponentPropsWithRef } from 'react';
import { useAnnouncement } from '../../foundation/kit';
import { Tooltip } from '../../foundation/ui';
import styles from './TitleBarButton.module.css';

const MAX_COUNT = 99;

interface TitleBarButtonProps extends Omit<ComponentPropsWithRef<'button'>, 'className'> {
  tooltip: string;
  /** Shown in a badge unless it is 0. */
  count: number;
  tone: 'primary' | 'warning' | 'error';
  /** What the badge says, for screen readers. */
  spokenCount: string;
}

/** An icon button of the title bar with a count at its corner. */
export function TitleBarButton({
  tooltip,
  count,
  tone,
  spokenCount,
  children,
  ...rest
}: TitleBarButtonProps) {
  const news = count > 0 ? spokenCount : undefined;
  useAnnouncement(news);
  return (
    <Tooltip content={tooltip} side="bottom">
      <button type="button" className={styles.button} aria-description={news} {...rest}>
        {children}
        {count > 0 && (
          <span className={styles.badge} data-tone={tone}>
            {count > MAX_COUNT ? `${MAX_COUNT}+` : count}
          </span>
        )}
      </button>
    </Tooltip>
  );
}
