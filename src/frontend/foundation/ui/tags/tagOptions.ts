import { nameMatcher, normalizeName } from '../../../../shared/fold';

export interface TagPickerOption {
  id: string;
  name: string;
  /** "archived" marks an option that can no longer be chosen. */
  status: string;
}

interface TagChoices {
  /** The trimmed search text. */
  query: string;
  /** The options that match the query, in the order of their names. */
  matches: readonly TagPickerOption[];
  /** The match that Enter takes: the one of exactly this name, or else the first. */
  best: TagPickerOption | undefined;
  /** The maximum number of options is chosen. */
  isAtLimit: boolean;
  /** The query is valid as a new option. */
  canCreate: boolean;
}

export function isArchived(option: TagPickerOption): boolean {
  return option.status === 'archived';
}

/** "Café" may stand beside "Cafe": what finds a label does not make it the same. */
const labelKey = (name: string) => normalizeName(name.normalize());

/** Computes what the picker shows for a search text. */
export function tagChoices(
  values: readonly TagPickerOption[],
  options: readonly TagPickerOption[],
  search: string,
  maxValues: number,
): TagChoices {
  const query = search.trim();
  const isFound = nameMatcher(query);
  const matches = sortTags(options).filter(({ name }) => isFound(name));
  const isAtLimit = values.length >= maxValues;
  const exact = matches.find(({ name }) => labelKey(name) === labelKey(query));
  return {
    query,
    matches,
    best: exact ?? matches[0],
    isAtLimit,
    canCreate: !isAtLimit && query !== '' && !exact,
  };
}

/** Sorts options by name, as they are shown everywhere. */
export function sortTags(options: readonly TagPickerOption[]): TagPickerOption[] {
  return [...options].sort((a, b) => a.name.localeCompare(b.name) || a.id.localeCompare(b.id));
}

const TINTS = ['a', 'b', 'c', 'd', 'e'] as const;

type TagTint = (typeof TINTS)[number];

/** The colour of a chip. It depends only on the name, so that a tag looks the same everywhere. */
export function tagTintForName(name: string): TagTint {
  let hash = 0;
  for (const character of name) hash = (hash * 31 + character.codePointAt(0)!) >>> 0;
  return TINTS[hash % TINTS.length]!;
}
