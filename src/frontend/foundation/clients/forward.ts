type Methods<Name extends string> = Record<Name, (...args: never[]) => unknown>;

/** The named methods of a group of the bridge, which is looked up at each call rather than when a module loads. */
export function forward<Group extends Methods<Name>, const Name extends string>(
  group: () => Group,
  names: readonly Name[],
): Pick<Group, Name> {
  const entries = names.map((name) => [name, (...args: never[]) => group()[name](...args)]);
  return Object.fromEntries(entries);
}
