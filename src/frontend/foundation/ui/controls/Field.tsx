import { createContext, type ReactNode, useContext, useId } from 'react';
import { classNames } from '../classNames';
import styles from './FieldInput.module.css';

/**
 * True while the surrounding dialog sends what was entered. Its text fields then take no more letters, which would be
 * lost when it closes.
 */
export const IsSendingContext = createContext(false);

/** The parts around the control of every text field. */
export interface FieldProps {
  label?: string;
  /** The validation error, shown under the control. */
  error?: string | null;
  /** Help text under the control, shown while there is no error. */
  hint?: ReactNode;
  /** Shown at the right under the control, such as "12/60". */
  counter?: ReactNode;
  fullWidth?: boolean;
  /** Extra class names of the outer box; `className` goes to the control. */
  containerClassName?: string;
}

interface ControlAttributes {
  id: string;
  className: string;
  readOnly: boolean;
  'aria-invalid': true | undefined;
  'aria-describedby': string | undefined;
}

interface Props extends FieldProps {
  id?: string;
  className?: string;
  children(attributes: ControlAttributes): ReactNode;
}

export function Field({
  label,
  error,
  hint,
  counter,
  fullWidth,
  containerClassName,
  id,
  className,
  children,
}: Props) {
  const readOnly = useContext(IsSendingContext);
  const ownId = `field-input-${useId()}`;
  const controlId = id ?? ownId;
  const noteId = `${controlId}-${error ? 'error' : 'hint'}`;
  const note = error || hint;
  return (
    <div className={classNames(styles.field, fullWidth && styles.fullWidth, containerClassName)}>
      {label && (
        <label className={styles.label} htmlFor={controlId}>
          {label}
        </label>
      )}
      {children({
        id: controlId,
        className: classNames(styles.input, error ? styles.error : undefined, className),
        readOnly,
        'aria-invalid': error ? true : undefined,
        'aria-describedby': note ? noteId : undefined,
      })}
      {(note || counter) && (
        <div className={styles.notes}>
          {note && (
            <span
              key={noteId}
              id={noteId}
              role={error ? 'alert' : undefined}
              className={error ? styles.errorText : undefined}
            >
              {note}
            </span>
          )}
          {counter && <span className={styles.counter}>{counter}</span>}
        </div>
      )}
    </div>
  );
}
