import {
  type KeyboardEvent,
  type RefObject,
  useEffect,
  useEffectEvent,
  useId,
  useRef,
  useState,
} from 'react';
import type { TagChoice } from './TagChooser';
import { isArchived, sortTags, type TagPickerOption, tagChoices } from './tagOptions';

/** The row that creates an option, beside the ids of the options. */
export const CREATE_ROW = '';
/** The pause in typing before `onQueryChange` is called, in milliseconds. */
const QUERY_DELAY_MS = 225;

/** The search in a tag picker: what matches, which row is marked, and what the keys in its field do. */
export function useTagSearch(
  { values, options, onChange, onCreate, onQueryChange, maxValues }: TagChoice & { maxValues: number },
  searchInput: RefObject<HTMLInputElement | null>,
) {
  const [search, setSearch] = useState('');
  /**
   * The marked row: an option and not a place, since others change the list. Null for none, so that Enter can't
   * choose by accident; undefined for the best match of the search, as soon as there is one.
   */
  const [marked, mark] = useState<string | null | undefined>(null);
  /** The last search text whose matches are known. */
  const [searched, setSearched] = useState<string | null>(null);
  /** The text for which Enter was pressed before its matches were known. */
  const [entered, setEntered] = useState<string | null>(null);
  const listId = useId();
  const rowId = (row: string) => `${listId}-${row}`;

  const { query, matches, best, isAtLimit, canCreate } = tagChoices(values, options, search, maxValues);
  const rows = matches.map(({ id }) => id);
  if (canCreate) rows.push(CREATE_ROW);
  if (marked === undefined && best) mark(best.id);
  // An option that was deleted leaves no mark on its neighbour; a name that exists by now is chosen, not created.
  if (typeof marked === 'string' && !rows.includes(marked)) mark(marked === CREATE_ROW ? undefined : null);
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

  const type = (text: string) => {
    setSearch(text);
    mark(text.trim() === '' ? null : undefined);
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

  const moveMark = (step: 1 | -1) => {
    const held = highlighted === null ? -1 : rows.indexOf(highlighted);
    const from = held < 0 && step < 0 ? 0 : held;
    const next = rows[(from + step + rows.length) % rows.length];
    if (next === undefined) return;
    mark(next);
    document.getElementById(rowId(next))?.scrollIntoView?.({ block: 'nearest' });
  };

  const actions: Record<string, () => void> = {
    ArrowDown: () => moveMark(1),
    ArrowUp: () => moveMark(-1),
    Enter: enter,
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const action = actions[event.key];
    if (action && !event.nativeEvent.isComposing) {
      event.preventDefault();
      action();
    }
    const last = sortTags(values).at(-1);
    if (event.key === 'Backspace' && search === '' && last) remove(last);
  };

  return {
    search,
    query,
    matches,
    isAtLimit,
    canCreate,
    highlighted,
    listId,
    rowId,
    isChosen,
    isUnavailable,
    type,
    mark,
    toggle,
    remove,
    createUnlessFound,
    onKeyDown,
  };
}
