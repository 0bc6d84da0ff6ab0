import {
  type KeyboardEvent,
  type RefObject,
  useEffect,
  useEffectEvent,
  useId,
  useRef,
  useState,
} from 'react';
import { classNames } from '../classNames';
import { useFocusSuccession } from '../focus/useFocusSuccession';
import { Chip, NewChip } from './Chip';
import { TagOptionRow, TagOptionTools } from './TagOptionRow';
import styles from './TagPicker.module.css';
import { isArchived, sortTags, type TagPickerOption, tagChoices } from './tagOptions';

/** The options, the selection, and the callbacks for changes. */
export interface TagChoice {
  /** The chosen options. */
  values: readonly TagPickerOption[];
  /** The options that the owner has loaded from the vocabulary. */
  options: readonly TagPickerOption[];
  /** Called with the complete new list of chosen options. */
  onChange: (values: TagPickerOption[]) => void;
  /** Creates an option with this name; the owner decides whether it is also chosen. */
  onCreate: (name: string) => unknown;
  /** Called with the search text, shortly after opening and after each pause in typing. */
  onQueryChange?: (query: string) => void;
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
/** No row is highlighted until the user searches or points at one, so that Enter can't choose by accident. */
const NO_ROW = -1;
/** The pause in typing before `onQueryChange` is called, in milliseconds. */
const QUERY_DELAY_MS = 225;

/** The content of the pop-over. Its state is lost when the pop-over closes. */
export function TagChooser({
  values,
  options,
  onChange,
  onCreate,
  onQueryChange,
  onLoadMore,
  hasMore = false,
  maxValues = DEFAULT_MAX_VALUES,
  canManage = false,
  onRename,
  onSetArchived,
  onDelete,
  noun = 'option',
  disabled = false,
  searchInput,
  onClose,
}: TagChoice & { searchInput: RefObject<HTMLInputElement | null>; onClose: () => void }) {
  const [search, setSearch] = useState('');
  const [highlight, setHighlight] = useState(NO_ROW);
  const [renamingId, setRenamingId] = useState<string | null>(null);
  const listId = useId();
  const rowId = (index: number) => `${listId}-${index}`;

  const chosen = sortTags(values);
  const { query, matches, isAtLimit, canCreate, rowCount } = tagChoices(values, options, search, maxValues);
  const lastRow = Math.max(0, rowCount - 1);
  if (highlight > lastRow) setHighlight(lastRow);

  const tellQuery = useEffectEvent((text: string) => onQueryChange?.(text.trim()));
  useEffect(() => {
    const timer = setTimeout(() => tellQuery(search), QUERY_DELAY_MS);
    return () => clearTimeout(timer);
  }, [search]);

  const chooser = useRef<HTMLDivElement>(null);
  useFocusSuccession(chooser);

  const type = (text: string) => {
    setSearch(text);
    setHighlight(text.trim() === '' ? NO_ROW : 0);
  };

  const isChosen = (option: TagPickerOption) => values.some((value) => value.id === option.id);
  const isUnavailable = (option: TagPickerOption) => !isChosen(option) && (isArchived(option) || isAtLimit);

  const remove = (option: TagPickerOption) => onChange(values.filter((value) => value.id !== option.id));
  const toggle = (option: TagPickerOption) => {
    if (isChosen(option)) remove(option);
    else if (!isUnavailable(option)) onChange([...values, option]);
  };

  const create = async () => {
    if (!canCreate) return;
    try {
      await onCreate(query);
    } catch {
      // The owner reports its own errors; the typed text stays for another try.
      return;
    }
    type('');
  };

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

  const moveHighlight = (step: 1 | -1) => {
    const from = highlight === NO_ROW && step < 0 ? 0 : highlight;
    const next = rowCount === 0 ? NO_ROW : (from + step + rowCount) % rowCount;
    setHighlight(next);
    document.getElementById(rowId(next))?.scrollIntoView?.({ block: 'nearest' });
  };

  const searchKeys: Record<string, () => void> = {
    ArrowDown: () => moveHighlight(1),
    ArrowUp: () => moveHighlight(-1),
    Enter: () => {
      const option = matches[highlight];
      if (option) toggle(option);
      else void create();
    },
  };
  const onSearchKeyDown = (event: KeyboardEvent) => {
    const action = searchKeys[event.key];
    if (action && !event.nativeEvent.isComposing) {
      event.preventDefault();
      action();
    }
    const last = chosen.at(-1);
    if (event.key === 'Backspace' && search === '' && last) remove(last);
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
      <div className={styles.field}>
        {chosen.map((option) => (
          <Chip key={option.id} option={option} onRemove={() => remove(option)} />
        ))}
        <input
          ref={searchInput}
          type="text"
          role="combobox"
          aria-label={`Search or create ${noun}`}
          placeholder={chosen.length === 0 ? `Search or create ${noun}` : undefined}
          aria-autocomplete="list"
          aria-expanded="true"
          aria-controls={listId}
          aria-activedescendant={rowCount > 0 && highlight !== NO_ROW ? rowId(highlight) : undefined}
          className={styles.input}
          value={search}
          onChange={(event) => type(event.target.value)}
          onKeyDown={onSearchKeyDown}
        />
      </div>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be within reach of the keyboard. */}
      <div className={styles.body} tabIndex={0}>
        {query === '' && (
          <div className={styles.hint}>
            Select or create an option
            {isAtLimit && ` (${values.length}/${maxValues})`}
          </div>
        )}
        <div className={classNames(styles.list, canManage && styles.managed)}>
          <div id={listId} role="listbox" aria-label={noun} aria-multiselectable="true">
            {matches.map((option, index) => (
              <TagOptionRow
                key={option.id}
                id={rowId(index)}
                option={option}
                isChosen={isChosen(option)}
                isUnavailable={isUnavailable(option)}
                isHighlighted={index === highlight}
                isRenaming={canManage && option.id === renamingId}
                onHighlight={() => setHighlight(index)}
                onToggle={() => toggle(option)}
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
                onHighlight={() => setHighlight(index)}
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
      {canCreate && (
        <button
          type="button"
          id={rowId(matches.length)}
          className={classNames(styles.createRow, highlight === matches.length && styles.highlighted)}
          onMouseMove={() => setHighlight(matches.length)}
          onClick={() => void create()}
        >
          <span className={styles.createLabel}>Create:</span>
          <NewChip name={query} />
        </button>
      )}
    </div>
  );
}
