/** Letters that have no accent to take off, and yet are typed as another one. */
const typedLetters: Readonly<Record<string, string>> = {
  ё: 'е',
  ł: 'l',
  ø: 'o',
  đ: 'd',
  ð: 'd',
  þ: 'th',
  æ: 'ae',
  œ: 'oe',
  ß: 'ss',
  ı: 'i',
  // Lower-casing picks the sigma by its position in the word.
  ς: 'σ',
  // The Persian keyboard's letters and the Arabic ones, and the alef with or without its hamza.
  ی: 'ي',
  ى: 'ي',
  ک: 'ك',
  أ: 'ا',
  إ: 'ا',
  آ: 'ا',
  // Phones write a quotation mark for the apostrophe of "Мар'яна".
  '’': "'",
  ʼ: "'",
};
const typedOtherwise = new RegExp(`[${Object.keys(typedLetters).join('')}]`, 'g');

/** Raise it with the rule of `foldText`: the names that existing profiles hold are then folded anew. */
export const foldingVersion = 2;

/**
 * Text as it is compared wherever names are searched or sorted: the same for any letter case, with or without
 * accents, and for styled letters ("𝓐𝓷𝓷𝓪"). It knows no language, so that every machine sorts alike.
 */
export function foldText(text: string): string {
  if (!/[^ -~]/.test(text)) return text.toLowerCase();
  return (
    text
      .normalize('NFKC')
      .toLowerCase()
      .normalize('NFD')
      // In other scripts a mark can be a vowel, or make another letter.
      .replace(/(?<=[\p{Script=Latin}\p{Script=Greek}])\p{M}+/gu, '')
      .normalize('NFC')
      .replace(typedOtherwise, (letter) => typedLetters[letter]!)
  );
}

/** Tells of names whether what was typed stands anywhere in one of them. Nothing typed finds everything. */
export function nameMatcher(typed: string): (...names: (string | null | undefined)[]) => boolean {
  const wanted = foldText(typed.trim());
  return (...names) => names.some((name) => foldText(name ?? '').includes(wanted));
}

/** The text with "0" to "9" for the digits of Arabic, Persian and full-width keyboards, as servers expect them. */
export function withPlainDigits(text: string): string {
  // In all three rows the last four bits of a digit are its value.
  return text.replace(/[٠-٩۰-۹０-９]/g, (digit) => String(digit.charCodeAt(0) & 15));
}

/** The name by which contacts and their labels are sorted and told apart. The backend applies the same rule. */
export function normalizeName(name: string): string {
  return name.trim().toLowerCase();
}
