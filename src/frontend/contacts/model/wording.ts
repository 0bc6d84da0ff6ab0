import { formatDate } from '../../foundation/format';

/** A label or a subgroup. */
export interface NamedItem {
  id: string;
  name: string;
}

export type NameMap = ReadonlyMap<string, string>;

/** Shown for a colleague whose name is not known. */
export const WORKSPACE_MEMBER = 'Workspace member';

export function namesById(items: readonly NamedItem[]): NameMap {
  return new Map(items.map(({ id, name }) => [id, name]));
}

/** The first label by name and the number of the others: "Acme +2". */
export function formatLabelSummary(labels: readonly NamedItem[], emptyText = 'Not set'): string {
  const [first] = [...labels].sort((a, b) => a.name.localeCompare(b.name) || a.id.localeCompare(b.id));
  if (!first) return emptyText;
  return labels.length === 1 ? first.name : `${first.name} +${labels.length - 1}`;
}

export function formatUsername(username: string | null): string {
  return username ? `@${username}` : 'No username';
}

export function formatShortDate(value: string | number | null | undefined): string {
  const date = new Date(value ?? Number.NaN);
  return Number.isNaN(date.getTime()) ? '' : formatDate(date, 'dayMonth');
}

export function countCodePoints(text: string): number {
  return [...text].length;
}
