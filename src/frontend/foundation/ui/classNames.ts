/** Joins the style classes that are set; `undefined`, `false` and empty texts add nothing. */
export function classNames(...names: (string | false | null | undefined)[]): string {
  return names.filter(Boolean).join(' ');
}
