/*
 * Renders tags as inline chips, either for an existing option or for a name still to be created.
 */
import { Close } from '../../icons';
import { classNames } from '../classNames';
import styles from './Chip.module.css';
import { isArchived, type TagPickerOption, tagTintForName } from './tagOptions';

/** A chosen option, in the colour derived from its name. */
export function Chip({ option, onRemove }: { option: TagPickerOption; onRemove?: () => void }) {
  // Without `onRemove` there is no button, as in the option rows, where a click on the chip
  // toggles the row. `bdi` keeps a right-to-left name from reordering the text around it.
  return (
    <span className={classNames(styles.chip, styles[`tint-${tagTintForName(option.name)}`])}>
      <bdi className={styles.name}>
        {option.name}
        {isArchived(option) && ' · Archived'}
      </bdi>
      {onRemove && (
        <button
          type="button"
          className={styles.remove}
          aria-label={`Remove ${option.name}`}
          onClick={() => onRemove()}
        >
          <Close size={12} />
        </button>
      )}
    </span>
  );
}

/** A label that does not exist yet. */
export function NewChip({ name }: { name: string }) {
  // Takes a bare name, so it has neither a tint nor an archived suffix.
  return (
    <span className={classNames(styles.chip, styles.newChip)}>
      <bdi className={styles.name}>{name}</bdi>
    </span>
  );
}
