interface AvatarColors {
  background: string;
  /** Colour of the initials. */
  color: string;
  solid: string;
}

/** Decides an avatar's colour: the first field that is set is used. */
interface AvatarIdentity {
  accentColorId?: number | null;
  id?: number | string | null;
  name?: string | null;
}

/** Numbered like Telegram's built-in accent colours. */
export const avatarPalette: readonly AvatarColors[] = [
  ['#ff885e', '#ff516a'],
  ['#ffcd6a', '#ffa85c'],
  ['#82b1ff', '#665fff'],
  ['#a0de7e', '#54cb68'],
  ['#53edd6', '#28c9b7'],
  ['#72d5fd', '#2a9ef1'],
  ['#e0a2f3', '#d669ed'],
].map(([top, bottom]) => ({
  background: `linear-gradient(180deg, ${top} 0%, ${bottom} 100%)`,
  color: '#ffffff',
  solid: bottom!,
}));

export function avatarColors(identity: AvatarIdentity): AvatarColors {
  return avatarPalette[paletteIndex(identity)]!;
}

export function avatarSolidColor(identity: AvatarIdentity): string {
  return avatarColors(identity).solid;
}

function paletteIndex({ accentColorId, id, name }: AvatarIdentity): number {
  const size = avatarPalette.length;
  if (Number.isInteger(accentColorId) && accentColorId! >= 0 && accentColorId! < size) return accentColorId!;
  if (typeof id === 'number' && Number.isFinite(id)) return Math.trunc(Math.abs(id)) % size;
  const key = typeof id === 'string' && id ? id : name;
  return key ? avatarKeyHash(key) % size : 0;
}

/** djb2 over UTF-16 code units, as an unsigned 32-bit number. */
function avatarKeyHash(text: string): number {
  let hash = 5381;
  for (let index = 0; index < text.length; index += 1) {
    hash = (Math.imul(hash, 33) + text.charCodeAt(index)) >>> 0;
  }
  return hash;
}

/** The first and the last initial of a name; words that begin with a symbol or an emoji are skipped. */
export function avatarInitials(name: string | null | undefined): string {
  const initials = (name ?? '')
    .split(/\s+/)
    .flatMap((word) => word.match(/^[\p{L}\p{N}]/u) ?? [])
    .map((initial) => initial.toUpperCase());
  return initials.length > 1 ? `${initials[0]}${initials.at(-1)}` : (initials[0] ?? '');
}

const characters = new Intl.Segmenter();

/** What stands for a picture: the initials, or the first character of a name that has none, such as "🌵🌵". */
export function avatarText(name: string | null | undefined): string {
  return avatarInitials(name) || (characters.segment(name?.trim() ?? '').containing(0)?.segment ?? '');
}
