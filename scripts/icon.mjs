// Draws the program's icon from the page's logo, in every size that desktops ask for.
import { writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import sharp from 'sharp';

const path = (name) => fileURLToPath(new URL(`../${name}`, import.meta.url));
const sizes = [16, 24, 32, 48, 64, 128, 256];
const images = await Promise.all(
  sizes.map((size) =>
    sharp(path('src/frontend/shell/sign-in/screens/logo.svg'), { density: 600 })
      .resize(size, size)
      .png()
      .toBuffer(),
  ),
);

const HEADER_BYTES = 6;
const ENTRY_BYTES = 16;
const directory = Buffer.alloc(HEADER_BYTES + ENTRY_BYTES * images.length);
directory.writeUInt16LE(1, 2); // an icon, not a cursor
directory.writeUInt16LE(images.length, 4);
let offset = directory.length;
for (const [index, image] of images.entries()) {
  const entry = HEADER_BYTES + ENTRY_BYTES * index;
  directory.writeUInt8(sizes[index] % 256, entry); // 0 stands for 256
  directory.writeUInt8(sizes[index] % 256, entry + 1);
  directory.writeUInt16LE(1, entry + 4); // colour planes
  directory.writeUInt16LE(32, entry + 6); // bits a pixel
  directory.writeUInt32LE(image.length, entry + 8);
  directory.writeUInt32LE(offset, entry + 12);
  offset += image.length;
}
writeFileSync(path('resources/app-icon.ico'), Buffer.concat([directory, ...images]));
