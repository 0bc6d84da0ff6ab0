/**
 * Text as it is compared wherever names are searched or sorted: the same for any letter case, any way of
 * composing accents, and styled letters ("𝓐𝓷𝓷𝓪"). It knows no language, so that every machine sorts alike.
 */
export function foldText(text: string): string {
  if (!/[^ -~]/.test(text)) return text.toLowerCase();
  return (
    text
      .normalize('NFKC')
      // Via upper case, so that "ß" equals "ss" and the Turkish dotless "ı" equals "i".
      .toUpperCase()
      .toLowerCase()
      // Lower-casing picks the sigma by its position in the word, and turns the dot of "İ" into a character
      // of its own.
      .replaceAll('ς', 'σ')
      .replaceAll('i\u0307', 'i')
  );
}

/** The name by which contacts and their labels are sorted and searched. The backend applies the same rule. */
export function normalizeName(name: string): string {
  return name.trim().toLowerCase();
}
