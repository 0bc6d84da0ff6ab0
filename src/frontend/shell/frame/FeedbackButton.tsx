/*
 * Draws the feedback pill and holds whether its dialog is open. The dialog component stays in
 * place while closed, and only its flag changes.
 */
import { useState } from 'react';
import { Feedback } from '../../foundation/icons';
import styles from './Feedback.module.css';
import { FeedbackDialog } from './FeedbackDialog';
import { feedbackTexts } from './feedbackTexts';

export function FeedbackButton() {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <button
        type="button"
        className={styles.pill}
        aria-label={feedbackTexts.pillName}
        onClick={() => setIsOpen(true)}
      >
        <Feedback size={14} />
        {feedbackTexts.pill}
      </button>
      <FeedbackDialog isOpen={isOpen} onClose={() => setIsOpen(false)} />
    </>
  );
}
