export type EntityKind = 'workspace' | 'team';

export const nameRules = {
  workspace: { label: 'Workspace', maxLength: 80 },
  team: { label: 'Team', maxLength: 40 },
} as const;

/** Why the name cannot be saved; null when it can. */
export function validateWorkspaceName(name: string, kind: EntityKind = 'workspace'): string | null {
  const { label, maxLength } = nameRules[kind];
  if (!name.trim()) return `${label} name cannot be empty.`;
  return name.length > maxLength ? `${label} name must be ${maxLength} characters or fewer.` : null;
}

/** Never cuts a surrogate pair in half. */
export function cutName(name: string, maxLength: number): string {
  return name.length > maxLength ? name.slice(0, maxLength).replace(/[\ud800-\udbff]$/, '') : name;
}

export function clampEntityName(name: string, kind: EntityKind = 'workspace'): string {
  return cutName(name, nameRules[kind].maxLength);
}
