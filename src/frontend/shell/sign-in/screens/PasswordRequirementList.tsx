/*
 * Gives live feedback on a new password: which rules it meets, and whether the confirmation
 * differs. Both parts take their rules and wording from `passwordRules`, so they agree with the
 * check that enables the submit buttons.
 */
import { Check } from '../../../foundation/icons';
import { PASSWORD_MISMATCH_MESSAGE, PASSWORD_RULES } from '../passwordRules';
import styles from './fields.module.css';

export function PasswordRequirementList({ password }: { password: string }) {
  return (
    <ul className={styles.requirements} aria-label="Password requirements">
      {PASSWORD_RULES.map(({ id, shortLabel, pattern }) => {
        // The patterns have no `g` flag, so `test` keeps no position between renders.
        const isMet = pattern.test(password);
        return (
          <li key={id} data-met={isMet} aria-label={`${shortLabel}: ${isMet ? 'met' : 'not met'}`}>
            {isMet ? <Check size={12} strokeWidth={2.5} /> : <span className={styles.unmetMark} />}
            {shortLabel}
          </li>
        );
      })}
    </ul>
  );
}

export function PasswordMismatch({ password, confirmation }: { password: string; confirmation: string }) {
  // An empty confirmation is not yet a mistake, so nothing shows until typing starts there.
  if (!confirmation || confirmation === password) return null;
  return (
    <p className={styles.mismatch} aria-live="polite">
      {PASSWORD_MISMATCH_MESSAGE}
    </p>
  );
}
