/** As Telegram's library compares names. It knows accents, but "ł" and "l" remain different letters. */
const plain = (text: string) => text.normalize('NFKD').replace(/\p{M}/gu, '').toLowerCase();

/** Whether one of the names, or a word in it, begins with what was typed. */
export function isCalled(names: readonly string[], typed: string): boolean {
  const wanted = plain(typed.trim().replace(/^@/, ''));
  return names.some((name) => ` ${plain(name)}`.includes(` ${wanted}`));
}
