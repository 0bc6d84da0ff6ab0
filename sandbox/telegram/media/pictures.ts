/*
 * Draws the still pictures as SVG and lets sharp turn them into JPEG or WebP. A variant sets the
 * hue and some shapes, with no randomness, so the same arguments describe the same drawing. Scenes
 * use a grid of 100 by 100, which is stretched to the requested size.
 */
import sharp from 'sharp';

export type PictureKind = 'portrait' | 'landscape' | 'sticker';

/** Each variant has a colour of its own. */
const HUE_STEP = 47;
/**
 * Hues may exceed a full turn: variant 23 gives 23 * 47 = 1081, which becomes 1.
 */
const color = (hue: number, saturation: number, lightness: number) =>
  `hsl(${hue % 360},${saturation}%,${lightness}%)`;

const scenes: Record<PictureKind, (hue: number, variant: number) => string> = {
  portrait: (hue) => `
    <rect width="100" height="100" fill="${color(hue, 55, 62)}"/>
    <circle cx="50" cy="112" r="46" fill="${color(hue + 40, 45, 38)}"/>
    <circle cx="50" cy="42" r="21" fill="${color(28, 45, 72)}"/>
    <path d="M28 40a22 22 0 0 1 44 0q-22-12-44 0z" fill="${color(hue + 180, 30, 25)}"/>`,
  // The sun stays between 15 and 84 across: variant 5 puts it at 15 + 85 % 70 = 30.
  landscape: (hue, variant) => `
    <defs><linearGradient id="sky" x2="0" y2="1">
      <stop stop-color="${color(hue + 190, 60, 45)}"/><stop offset="1" stop-color="${color(hue + 30, 75, 78)}"/>
    </linearGradient></defs>
    <rect width="100" height="100" fill="url(#sky)"/>
    <circle cx="${15 + ((variant * 17) % 70)}" cy="30" r="9" fill="${color(48, 95, 85)}"/>
    <path d="M0 62 22 ${34 + (variant % 5) * 4} 46 64 70 ${30 + (variant % 7) * 3} 100 66v34H0z" fill="${color(hue + 200, 25, 42)}"/>
    <path d="M0 76q25-14 50 0t50-2v26H0z" fill="${color(hue + 90, 35, 34)}"/>`,
  // Odd variants smile and even ones frown. There is no background, so the corners stay
  // transparent.
  sticker: (hue, variant) => `
    <circle cx="50" cy="50" r="44" fill="${color(hue, 85, 60)}" stroke="white" stroke-width="5"/>
    <circle cx="35" cy="42" r="6" fill="#222"/><circle cx="65" cy="42" r="6" fill="#222"/>
    <path d="M30 60q20 ${variant % 2 ? 22 : -12} 40 0" fill="none" stroke="#222" stroke-width="5" stroke-linecap="round"/>`,
};

export function drawPicture(
  kind: PictureKind,
  variant: number,
  { width, height }: { width: number; height: number },
): Promise<Buffer> {
  const scene = scenes[kind](variant * HUE_STEP, variant);
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 100 100"
    preserveAspectRatio="none">${scene}</svg>`;
  const picture = sharp(Buffer.from(drawing));
  // JPEG has no transparency, which a sticker needs around its circle.
  return kind === 'sticker' ? picture.webp().toBuffer() : picture.jpeg({ quality: 82 }).toBuffer();
}
