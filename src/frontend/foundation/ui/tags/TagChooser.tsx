import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { classNames } from '../classNames';
import { useFocusSuccession } from '../focus/useFocusSuccession';
import { Chip, NewChip } from './Chip';
import { TagOptionRow, TagOptionTools } from './TagOptionRow';
import styles from './TagPicker.module.css';
import { isArchived, sortTags, type TagPickerOption } from './tagOptions';
import { CREATE_ROW, useTagSearch } from './useTagSearch';

/** The options, the selection, and the callbacks for changes. */
export interface TagChoice {
  /** The chosen options. */
  values: readonly TagPickerOption[];
  /** The options that the owner has loaded from the vocabulary. */
  options: readonly TagPickerOption[];
  /** Called with the complete new list of chosen options. */
  onChange: (values: TagPickerOption[]) => void;
  /** Creates an option with this name, or rejects; the owner decides whether it is also chosen. */
  onCreate: (name: string) => unknown;
  /**
   * Called with the search text, shortly after opening and after each pause in typing. Resolves when `options` holds
   * what was found.
   */
  onQueryChange?: (query: string) => unknown;
  /** Requests the next page of options. */
  onLoadMore?: (query: string) => void;
  /** More options exist than `options` holds. */
  hasMore?: boolean;
  /** The most options that can be chosen. */
  maxValues?: number;
  /** Shows the actions that change the vocabulary itself. */
  canManage?: boolean;
  /** Renames an option; returning false closes the picker. */
  onRename?: (option: TagPickerOption, name: string) => unknown;
  /** Archives an option or restores it. */
  onSetArchived?: (option: TagPickerOption, archived: boolean) => void;
  onDelete?: (option: TagPickerOption) => void;
  /** What the options are called, as in "Search or create company". */
  noun?: string;
  disabled?: boolean;
}

const DEFAULT_MAX_VALUES = 10;

interface TagChooserProps extends TagChoice {
  searchInput: RefObject<HTMLInputElement | null>;
  /** The field with the chosen options has become higher by so many pixels. */
  onFieldGrowth(growth: number): void;
  onClose(): void;
}

/** The content of the pop-over. Its state is lost when the pop-over closes. */
export function TagChooser({ searchInput, onFieldGrowth, onClose, ...choice }: TagChooserProps) {
  const {
    values,
    maxValues = DEFAULT_MAX_VALUES,
    noun = 'option',
    canManage = false,
    disabled = false,
  } = choice;
  const { hasMore = false, onLoadMore, onRename, onSetArchived, onDelete } = choice;
  const tags = useTagSearch({ ...choice, maxValues }, searchInput);
  const { query, matches, highlighted, rowId } = tags;
  const [renamingId, setRenamingId] = useState<string | null>(null);
  const chosen = sortTags(values);

  const chooser = useRef<HTMLDivElement>(null);
  useFocusSuccession(chooser);

  const field = useRef<HTMLDivElement>(null);
  /** The field never becomes lower again, so that the options stay under the pointer. */
  const [fieldHeight, setFieldHeight] = useState(0);
  useLayoutEffect(() => {
    const { offsetHeight } = field.current!;
    if (offsetHeight <= fieldHeight) return;
    setFieldHeight(offsetHeight);
    if (fieldHeight > 0) onFieldGrowth(offsetHeight - fieldHeight);
  });

  const rename = async (option: TagPickerOption, text: string) => {
    if (disabled) return;
    const name = text.trim();
    if (name !== '' && name !== option.name) {
      try {
        if ((await onRename?.(option, name)) === false) return onClose();
      } catch {
        // The owner reports its own errors; the editor stays open for another try.
        return;
      }
    }
    setRenamingId(null);
  };

  // Stops Escape here, so that the surrounding drawer or dialog stays open.
  const onEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    event.stopPropagation();
    if (renamingId !== null) setRenamingId(null);
    else onClose();
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only Escape is heard here, for every control inside.
    <div ref={chooser} className={styles.chooser} onKeyDown={onEscape}>
      <div ref={field} className={styles.field} style={{ minHeight: fieldHeight }}>
        {chosen.map((option) => (
          <Chip key={option.id} option={option} onRemove={() => tags.remove(option)} />
        ))}
        <input
          ref={searchInput}
          type="text"
          role="combobox"
          aria-label={`Search or create ${noun}`}
          placeholder={chosen.length === 0 ? `Search or create ${noun}` : undefined}
          aria-autocomplete="list"
          aria-expanded="true"
          aria-controls={tags.listId}
          aria-activedescendant={highlighted === null ? undefined : rowId(highlighted)}
          className={styles.input}
          value={tags.search}
          onChange={(event) => tags.type(event.target.value)}
          onKeyDown={tags.onKeyDown}
        />
      </div>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be within reach of the keyboard. */}
      <div className={styles.body} tabIndex={0}>
        {query === '' && (
          <div className={styles.hint}>
            Select or create an option
            {tags.isAtLimit && ` (${values.length}/${maxValues})`}
          </div>
        )}
        <div className={classNames(styles.list, canManage && styles.managed)}>
          <div id={tags.listId} role="listbox" aria-label={noun} aria-multiselectable="true">
            {matches.map((option) => (
              <TagOptionRow
                key={option.id}
                id={rowId(option.id)}
                option={option}
                isChosen={tags.isChosen(option)}
                isUnavailable={tags.isUnavailable(option)}
                isHighlighted={option.id === highlighted}
                isRenaming={canManage && option.id === renamingId}
                onHighlight={() => tags.mark(option.id)}
                onToggle={() => tags.toggle(option)}
              />
            ))}
          </div>
          {canManage &&
            matches.map((option, index) => (
              <TagOptionTools
                key={option.id}
                option={option}
                row={index}
                isRenaming={option.id === renamingId}
                disabled={disabled}
                onHighlight={() => tags.mark(option.id)}
                onSaveName={(name) => void rename(option, name)}
                onCancelRenaming={() => setRenamingId(null)}
                onRename={onRename && !isArchived(option) ? () => setRenamingId(option.id) : undefined}
                onDelete={
                  onDelete &&
                  (() => {
                    onClose();
                    onDelete(option);
                  })
                }
                onSetArchived={onSetArchived && (() => onSetArchived(option, !isArchived(option)))}
              />
            ))}
        </div>
        {hasMore && onLoadMore && (
          <button type="button" className={styles.loadMore} onClick={() => onLoadMore(query)}>
            Load more
          </button>
        )}
      </div>
      {tags.canCreate && (
        <button
          type="button"
          id={rowId(CREATE_ROW)}
          className={classNames(styles.createRow, highlighted === CREATE_ROW && styles.highlighted)}
          onMouseMove={() => tags.mark(CREATE_ROW)}
          onClick={() => {
            tags.mark(CREATE_ROW);
            tags.createUnlessFound();
          }}
        >
          <span className={styles.createLabel}>Create:</span>
          <NewChip name={query} />
        </button>
      )}
    </div>
  );
}
