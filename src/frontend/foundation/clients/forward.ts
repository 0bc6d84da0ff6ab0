type Methods<Name extends string> = Record<Name, (...args: never[]) => unknown>;

/** The named methods of a bridge group. The group is looked up at each call, not when the module loads. */
export function forward<Group extends Methods<Name>, const Name extends string>(
  group: () => Group,
  names: readonly Name[],
): Pick<Group, Name> {
  const entries = names.map((name) => [name, (...args: never[]) => group()[name](...args)]);
  return Object.fromEntries(entries);
}
