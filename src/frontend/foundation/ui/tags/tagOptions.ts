import { foldText } from '../../../../shared/fold';

export interface TagPickerOption {
  id: string;
  name: string;
  /** "archived" marks an option that can no longer be chosen. */
  status: string;
}

export interface TagChoices {
  /** The search text without the white space around it. */
  query: string;
  /** The options that match the query, in the order of their names. */
  matches: readonly TagPickerOption[];
  /** No further option can be chosen. */
  isAtLimit: boolean;
  /** The query can become a new option. */
  canCreate: boolean;
  /** The matches and, when offered, the row that creates. */
  rowCount: number;
}

export function isArchived(option: TagPickerOption): boolean {
  return option.status === 'archived';
}

/** What the picker shows for a search text. */
export function tagChoices(
  values: readonly TagPickerOption[],
  options: readonly TagPickerOption[],
  search: string,
  maxValues: number,
): TagChoices {
  const query = search.trim();
  const wanted = foldText(query);
  const matches = sortTags(options).filter(({ name }) => foldText(name).includes(wanted));
  const isAtLimit = values.length >= maxValues;
  const isTaken = options.some(({ name }) => foldText(name) === wanted);
  const canCreate = !isAtLimit && query !== '' && !isTaken;
  return {
    query,
    matches,
    isAtLimit,
    canCreate,
    rowCount: matches.length + (canCreate ? 1 : 0),
  };
}

/** The order of their names, in which options are shown everywhere. */
export function sortTags(options: readonly TagPickerOption[]): TagPickerOption[] {
  return [...options].sort((a, b) => a.name.localeCompare(b.name) || a.id.localeCompare(b.id));
}

const TINTS = ['a', 'b', 'c', 'd', 'e'] as const;

export type TagTint = (typeof TINTS)[number];

/** The tint of a chip. It depends on the name alone, so that a label looks the same everywhere. */
export function tagTintForName(name: string): TagTint {
  let hash = 0;
  for (const character of name) hash = (hash * 31 + character.codePointAt(0)!) >>> 0;
  return TINTS[hash % TINTS.length]!;
}
