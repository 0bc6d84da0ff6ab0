import type * as Td from 'tdlib-types';

/** Telegram's accent colours by their id. */
type NameColors = Record<number, Pick<Td.accentColor, 'dark_theme_colors'>>;

/** Telegram sends no colours for the ids 0 to 6: every client defines its own. */
const BUILT_IN_ACCENTS = ['#FC5C51', '#E09602', '#AC6CF1', '#4FAD2D', '#32C5A3', '#479DFF', '#E46FAE'];
const DEFAULT_ACCENT = '#479DFF';

const SENDER_PALETTE = [
  'var(--color-name-red)',
  'var(--color-name-green)',
  'var(--color-name-yellow)',
  'var(--color-name-blue)',
  'var(--color-name-purple)',
  'var(--color-name-pink)',
  'var(--color-name-cyan)',
];
const DEFAULT_SENDER_COLOR = 'var(--color-name-blue)';

/** Converts Telegram's 24-bit colour to CSS. */
function rgbToHex(rgb: number): string {
  return `#${(rgb & 0xffffff).toString(16).padStart(6, '0')}`;
}

/** Undefined for a topic without its own colour. */
export function topicIconColorHex(color: number | null | undefined): string | undefined {
  return color ? rgbToHex(color) : undefined;
}

export function accentColorOf(nameColors: NameColors, accentColorId: number): string {
  const first = nameColors[accentColorId]?.dark_theme_colors[0];
  return first === undefined ? (BUILT_IN_ACCENTS[accentColorId] ?? DEFAULT_ACCENT) : rgbToHex(first);
}

/** All colours of an accent; at least one. */
export function accentColorsOf(nameColors: NameColors, accentColorId: number): string[] {
  const colors = nameColors[accentColorId]?.dark_theme_colors ?? [];
  return colors.length > 0 ? colors.map(rgbToHex) : [accentColorOf(nameColors, accentColorId)];
}

/** The fill of a colour swatch: one colour, or two split diagonally, with a third as a dot in the middle. */
export function accentBackground([first, second, third]: readonly string[]): string | undefined {
  if (!second) return first;
  const split = `linear-gradient(135deg, ${first} 0 50%, ${second} 50% 100%)`;
  return third ? `radial-gradient(circle, ${third} 0 30%, transparent 31%), ${split}` : split;
}

/** The colour of a sender whose accent is not known. */
function senderNameColor(sender: Td.MessageSender | null | undefined): string {
  let id = Number.NaN;
  if (sender?._ === 'messageSenderUser') id = sender.user_id;
  if (sender?._ === 'messageSenderChat') id = sender.chat_id;
  return SENDER_PALETTE[Math.abs(id) % SENDER_PALETTE.length] ?? DEFAULT_SENDER_COLOR;
}

export function resolveSenderNameColor(
  nameColors: NameColors,
  user: Partial<Pick<Td.user, 'accent_color_id'>> | null | undefined,
  sender: Td.MessageSender | null | undefined,
): string {
  const accentColorId = user?.accent_color_id;
  return typeof accentColorId === 'number'
    ? accentColorOf(nameColors, accentColorId)
    : senderNameColor(sender);
}
