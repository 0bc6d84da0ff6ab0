import { classNames } from '../classNames';
import styles from './FullPageLoader.module.css';
import { Spinner } from './Spinner';

const SPINNER_SIZE_PX = 32;

/** A spinner in the middle of its container. It fades in late, so that a short wait shows nothing. */
export function FullPageLoader({ className }: { className?: string }) {
  return (
    <div className={classNames(styles.loader, className)}>
      <Spinner size={SPINNER_SIZE_PX} />
    </div>
  );
}

/** The same in the middle of the window below the title bar. */
export function FullPageSpinner() {
  return <FullPageLoader className={styles.window} />;
}
