import {
  type KeyboardEvent,
  type RefObject,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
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
/** The row that creates an option, beside the ids of the options. */
const CREATE_ROW = '';
/** The pause in typing before `onQueryChange` is called, in milliseconds. */
const QUERY_DELAY_MS = 225;

interface TagChooserProps extends TagChoice {
  searchInput: RefObject<HTMLInputElement | null>;
  /** The field with the chosen options has become higher by so many pixels. */
  onFieldGrowth(growth: number): void;
  onClose(): void;
}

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
  onFieldGrowth,
  onClose,
}: TagChooserProps) {
  const [search, setSearch] = useState('');
  /**
   * The highlighted row: an option and not a place, since others change the list. Null for none, so that Enter can't
   * choose by accident; undefined for the best match of the search, as soon as there is one.
   */
  const [marked, setMarked] = useState<string | null | undefined>(null);
  /** The last search text whose matches are known. */
  const [searched, setSearched] = useState<string | null>(null);
  /** The text for which Enter was pressed before its matches were known. */
  const [entered, setEntered] = useState<string | null>(null);
  const [renamingId, setRenamingId] = useState<string | null>(null);
  const listId = useId();
  const rowId = (row: string) => `${listId}-${row}`;

  const chosen = sortTags(values);
  const { query, matches, best, isAtLimit, canCreate } = tagChoices(values, options, search, maxValues);
  const rows = matches.map(({ id }) => id);
  if (canCreate) rows.push(CREATE_ROW);
  if (marked === undefined && best) setMarked(best.id);
  // An option that was deleted leaves no mark on its neighbour; a name that exists by now is chosen, not created.
  if (typeof marked === 'string' && !rows.includes(marked))
    setMarked(marked === CREATE_ROW ? undefined : null);
  const highlighted = marked === undefined ? (rows[0] ?? null) : marked;

  const askedFor = useRef<string>(null);
  const lookUp = useEffectEvent(async (text: string) => {
    if (askedFor.current === text) return;
    askedFor.current = text;
    await onQueryChange?.(text);
    if (askedFor.current === text) setSearched(text);
  });
  useEffect(() => {
    const timer = setTimeout(() => void lookUp(search.trim()), QUERY_DELAY_MS);
    return () => clearTimeout(timer);
  }, [search]);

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

  const type = (text: string) => {
    setSearch(text);
    setMarked(text.trim() === '' ? null : undefined);
    setEntered(null);
  };

  const isChosen = (option: TagPickerOption) => values.some((value) => value.id === option.id);
  const isUnavailable = (option: TagPickerOption) => !isChosen(option) && (isArchived(option) || isAtLimit);

  const remove = (option: TagPickerOption) => onChange(values.filter((value) => value.id !== option.id));
  const toggle = (option: TagPickerOption) => {
    if (isChosen(option)) remove(option);
    else if (!isUnavailable(option)) onChange([...values, option]);
  };

  const create = async () => {
    type('');
    try {
      await onCreate(query);
    } catch {
      // The owner reports its own errors; the text returns for another try, unless another one is being typed.
      if (searchInput.current?.value === '') type(query);
    }
  };

  /** The name may exist without being loaded yet, so its search is awaited. */
  const createUnlessFound = () => {
    if (!onQueryChange || searched === query) void create();
    else setEntered(query);
  };

  const enter = () => {
    const option = matches.find(({ id }) => id === highlighted);
    if (option) {
      toggle(option);
      if (search !== '' && !isUnavailable(option)) type('');
    } else if (canCreate && (highlighted === CREATE_ROW || matches.length === 0)) createUnlessFound();
  };
  const enterLate = useEffectEvent(enter);
  useEffect(() => {
    if (entered === null) return;
    if (entered === searched) enterLate();
    else void lookUp(entered);
  }, [entered, searched]);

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
    const held = highlighted === null ? -1 : rows.indexOf(highlighted);
    const from = held < 0 && step < 0 ? 0 : held;
    const next = rows[(from + step + rows.length) % rows.length];
    if (next === undefined) return;
    setMarked(next);
    document.getElementById(rowId(next))?.scrollIntoView?.({ block: 'nearest' });
  };

  const searchKeys: Record<string, () => void> = {
    ArrowDown: () => moveHighlight(1),
    ArrowUp: () => moveHighlight(-1),
    Enter: enter,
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
      <div ref={field} className={styles.field} style={{ minHeight: fieldHeight }}>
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
          aria-activedescendant={highlighted === null ? undefined : rowId(highlighted)}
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
            {matches.map((option) => (
              <TagOptionRow
                key={option.id}
                id={rowId(option.id)}
                option={option}
                isChosen={isChosen(option)}
                isUnavailable={isUnavailable(option)}
                isHighlighted={option.id === highlighted}
                isRenaming={canManage && option.id === renamingId}
                onHighlight={() => setMarked(option.id)}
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
                onHighlight={() => setMarked(option.id)}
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
          id={rowId(CREATE_ROW)}
          className={classNames(styles.createRow, highlighted === CREATE_ROW && styles.highlighted)}
          onMouseMove={() => setMarked(CREATE_ROW)}
          onClick={() => {
            setMarked(CREATE_ROW);
            createUnlessFound();
          }}
        >
          <span className={styles.createLabel}>Create:</span>
          <NewChip name={query} />
        </button>
      )}
    </div>
  );
}
