/** Fragment definitions by name, in the order in which documents carry them. */
export type Fragments = Readonly<Record<string, string>>;

/** The operation's text followed by every fragment that it spreads, directly or through others, each once. */
export function completeDocument(operation: string, fragments: Fragments): string {
  const spread = new Set<string>();
  const visit = (text: string) => {
    for (const [, name] of text.matchAll(/\.\.\.(\w+)/g)) {
      if (!name || spread.has(name)) continue;
      const fragment = fragments[name];
      if (!fragment) throw new Error(`Unknown GraphQL fragment ${name}`);
      spread.add(name);
      visit(fragment);
    }
  };
  visit(operation);
  return [
    operation,
    ...Object.keys(fragments)
      .filter((name) => spread.has(name))
      .map((name) => fragments[name]),
  ].join('\n\n');
}

/** The root field of an operation: its name with a small first letter. */
export const fieldOf = (operation: string): string => operation.charAt(0).toLowerCase() + operation.slice(1);
