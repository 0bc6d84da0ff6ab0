import { type ReactNode, useState } from 'react';
import { Close, Delete, Edit, Refresh } from '../../icons';
import { CheckMark } from '../CheckMark';
import { classNames } from '../classNames';
import { Chip } from './Chip';
import styles from './TagPicker.module.css';
import { isArchived, type TagPickerOption } from './tagOptions';

interface TagOptionRowProps {
  id: string;
  option: TagPickerOption;
  isChosen: boolean;
  /** The option can't be chosen now. */
  isUnavailable: boolean;
  isHighlighted: boolean;
  /** The option's name is being edited in its place. */
  isRenaming: boolean;
  onHighlight: () => void;
  onToggle: () => void;
}

export function TagOptionRow(props: TagOptionRowProps) {
  const { id, option, isChosen, isUnavailable, isHighlighted, isRenaming, onHighlight, onToggle } = props;
  return (
    // biome-ignore lint/a11y/useFocusableInteractive lint/a11y/useKeyWithClickEvents: the search field keeps the focus, hears the keys and names the active row.
    <div
      role="option"
      id={id}
      aria-label={isRenaming ? option.name : undefined}
      aria-selected={isChosen}
      aria-disabled={isUnavailable}
      className={classNames(
        styles.option,
        isHighlighted && styles.highlighted,
        isUnavailable && styles.unavailable,
      )}
      onMouseMove={onHighlight}
      onClick={onToggle}
    >
      {!isRenaming && (
        <span className={styles.optionSelect}>
          <span className={styles.optionCheck}>{isChosen && <CheckMark />}</span>
          <Chip option={option} />
        </span>
      )}
    </div>
  );
}

interface TagOptionToolsProps {
  option: TagPickerOption;
  /** The index of its row. */
  row: number;
  /** The option's name is being edited. */
  isRenaming: boolean;
  /** Deleting is not allowed. */
  disabled: boolean;
  onHighlight: () => void;
  onSaveName: (name: string) => void;
  onCancelRenaming: () => void;
  /** The actions on the vocabulary; those that are given are shown. */
  onRename?: () => void;
  onDelete?: () => void;
  onSetArchived?: () => void;
}

/** The controls of one row, placed over the list because screen readers skip controls inside an option. */
export function TagOptionTools(props: TagOptionToolsProps) {
  const { row, isRenaming, onHighlight } = props;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the pointer only moves the highlight.
    <div
      className={classNames(styles.tools, isRenaming && styles.renaming)}
      style={{ top: `calc(${row} * var(--row-height))` }}
      onMouseMove={onHighlight}
    >
      {isRenaming ? <NameEditor {...props} /> : <RowActions {...props} />}
    </div>
  );
}

function NameEditor({ option, onSaveName, onCancelRenaming }: TagOptionToolsProps) {
  const [text, setText] = useState(option.name);
  return (
    <>
      <input
        // biome-ignore lint/a11y/noAutofocus: the editor was opened to type here.
        autoFocus
        type="text"
        aria-label={`Rename ${option.name}`}
        className={styles.renameInput}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={(event) => {
          if (event.key === 'Enter' && !event.nativeEvent.isComposing) onSaveName(text);
        }}
      />
      <RowAction label={`Save name for ${option.name}`} onPress={() => onSaveName(text)}>
        <CheckMark />
      </RowAction>
      <RowAction label={`Cancel renaming ${option.name}`} onPress={onCancelRenaming}>
        <Close size={12} />
      </RowAction>
    </>
  );
}

function RowActions({ option, disabled, onRename, onDelete, onSetArchived }: TagOptionToolsProps) {
  return (
    <>
      {onRename && (
        <RowAction label={`Rename ${option.name}`} onPress={onRename}>
          <Edit size={14} />
        </RowAction>
      )}
      {onDelete && (
        <RowAction label={`Delete ${option.name}`} onPress={onDelete} disabled={disabled} isDelete>
          <Delete size={14} />
        </RowAction>
      )}
      {onSetArchived &&
        (isArchived(option) ? (
          <RowAction label={`Restore ${option.name}`} onPress={onSetArchived}>
            <Refresh size={14} />
          </RowAction>
        ) : (
          <RowAction label={`Delete ${option.name}`} onPress={onSetArchived} isDelete>
            <Delete size={14} />
          </RowAction>
        ))}
    </>
  );
}

interface RowActionProps {
  label: string;
  onPress: () => void;
  disabled?: boolean;
  isDelete?: boolean;
  children: ReactNode;
}

function RowAction({ label, onPress, disabled, isDelete = false, children }: RowActionProps) {
  return (
    <button
      type="button"
      aria-label={label}
      disabled={disabled}
      className={classNames(styles.rowAction, isDelete && styles.rowActionDelete)}
      onClick={() => onPress()}
    >
      {children}
    </button>
  );
}
