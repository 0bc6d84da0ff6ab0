/** Pads a file to its announced size with data that readers of its format ignore. */
export function cut(content: Buffer, { size, extension }: { size: number; extension: string }): Buffer {
  const rest = size - content.length;
  if (rest === 0) return content;
  if (rest < 8)
    throw new Error(`A made ${extension} file has ${content.length} bytes, more than the announced ${size}`);
  const filling = Buffer.alloc(rest);
  if (extension === 'mp4' || extension === 'm4a') {
    filling.writeUInt32BE(rest);
    filling.write('free', 4);
  }
  return Buffer.concat([content, filling]);
}
