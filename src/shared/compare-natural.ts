const collator = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

/** The order in which people expect names: "Team 2" before "Team 10", whatever the letter case and accents. */
export function compareNatural(a: string, b: string): number {
  return collator.compare(a, b);
}
