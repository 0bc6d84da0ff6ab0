/*
 * Shows a deletion in progress and then its success. The success view needs two independent facts:
 * the animation time has passed, and the parent has reported the deletion through isDeleted. It
 * then stays for COMPLETE_MS before the parent is told to unmount or move on.
 */
import { useEffect, useState } from 'react';
import { Check, Delete } from '../../foundation/icons';
import { useLatest } from '../../foundation/kit';
import { ModalDialog, useHold } from '../../foundation/ui';
import styles from './DeletionAnimation.module.css';

const ANIMATING_MS = 2500;
const COMPLETE_MS = 1000;

interface DeletionAnimationProps {
  itemName: string;
  /** True once the deletion has succeeded; until then the overlay does not report success. */
  isDeleted: boolean;
  /** Also called when the user no longer waits for a late answer. */
  onAnimationComplete(): void;
}

/**
 * The dialog's open state is fixed, so ignoring the close request is enough to keep it on screen.
 */
const stayOpen = () => {};

/** Covers the whole window while mounted. */
export function DeletionAnimation({ itemName, isDeleted, onAnimationComplete }: DeletionAnimationProps) {
  const [hasPlayed, setHasPlayed] = useState(false);
  const isComplete = hasPlayed && isDeleted;
  const onComplete = useLatest(onAnimationComplete);
  // Once isDeleted is true this is false, so the success view can't be dismissed by hand and ends
  // by its timer.
  const isLate = !useHold(!isDeleted) && !isDeleted;

  // Runs once per mount, whatever isDeleted does. An answer after 1000 ms shows success at 2500
  // ms; one after 6000 ms shows it at once.
  useEffect(() => {
    const timer = setTimeout(() => setHasPlayed(true), ANIMATING_MS);
    return () => clearTimeout(timer);
  }, []);
  // The callback is read through a ref, so a new function from a parent render doesn't restart the
  // countdown.
  useEffect(() => {
    if (!isComplete) return;
    const timer = setTimeout(() => onComplete.current(), COMPLETE_MS);
    return () => clearTimeout(timer);
  }, [isComplete, onComplete]);

  return (
    <ModalDialog
      isOpen
      title="Workspace deletion"
      description={itemName}
      onClose={isLate ? onAnimationComplete : stayOpen}
    >
      <div className={styles.card} role="status">
        {isComplete ? (
          <>
            <span className={styles.done}>
              <Check size={32} />
            </span>
            <h2>Deleted Successfully!</h2>
            <p>{`"${itemName}" has been permanently deleted.`}</p>
            <small>All data has been cleared</small>
          </>
        ) : (
          <>
            <span className={styles.bin}>
              <i />
              <i />
              <i />
              <Delete size={32} />
            </span>
            <h2>Deleting...</h2>
            <p>{`Removing "${itemName}" and all associated data...`}</p>
            <span className={styles.bar} style={{ animationDuration: `${ANIMATING_MS}ms` }} />
          </>
        )}
      </div>
    </ModalDialog>
  );
}
