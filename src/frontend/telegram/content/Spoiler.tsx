import { type KeyboardEvent, type ReactNode, type SyntheticEvent, useState } from 'react';
import { classNames } from '../../foundation/ui';
import styles from './FormattedText.module.css';

/** Text that stays hidden until it is clicked. */
export function Spoiler({ children }: { children: ReactNode }) {
  const [isRevealed, setRevealed] = useState(false);
  // The click that reveals a link must not also open it.
  const reveal = (event: SyntheticEvent) => {
    event.preventDefault();
    event.stopPropagation();
    setRevealed(true);
  };
  const cover = {
    role: 'button',
    tabIndex: 0,
    'aria-label': 'Reveal spoiler',
    onClickCapture: reveal,
    onKeyDownCapture: (event: KeyboardEvent) => (event.key === 'Enter' || event.key === ' ') && reveal(event),
  };
  return (
    <span
      className={classNames(styles.spoiler, isRevealed ? styles.spoilerRevealed : styles.spoilerHidden)}
      {...(!isRevealed && cover)}
    >
      {children}
    </span>
  );
}
