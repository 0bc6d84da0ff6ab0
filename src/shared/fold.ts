/**
 * Text as it is compared wherever names are searched or sorted: the same for any letter case, any way of
 * composing accents, and styled letters ("𝓐𝓷𝓷𝓪"). It knows no language, so that every machine sorts alike.
 */
export function foldText(text: string): string {
  if (!/[^ -~]/.test(text)) return text.toLowerCase();
  return (
    text
      .normalize('NFKC')
      // By way of upper case: "ß" meets "ss", and the Turkish dotless "ı" meets "i".
      .toUpperCase()
      .toLowerCase()
      // Lower-casing writes a sigma by its place in the word, and the dot of "İ" as a letter of its own.
      .replaceAll('ς', 'σ')
      .replaceAll('i\u0307', 'i')
  );
}

/** The name by which contacts and their labels are sorted and searched. The backend applies the same rule. */
export function normalizeName(name: string): string {
  return name.trim().toLowerCase();
}
