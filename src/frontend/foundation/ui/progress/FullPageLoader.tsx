import { classNames } from '../classNames';
import styles from './FullPageLoader.module.css';
import { Spinner } from './Spinner';

const SPINNER_SIZE_PX = 32;

/** A spinner centred in its container. It fades in after a delay, so that a short wait shows nothing. */
export function FullPageLoader({ className }: { className?: string }) {
  return (
    <div className={classNames(styles.loader, className)}>
      <Spinner size={SPINNER_SIZE_PX} />
    </div>
  );
}

/** Like `FullPageLoader`, centred in the window below the title bar. */
export function FullPageSpinner() {
  return <FullPageLoader className={styles.window} />;
}
