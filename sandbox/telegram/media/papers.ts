/**
 * Produces the text and PDF documents from the same few lines, already at the requested size, so
 * that nothing has to be appended to them. Text is repeated and cut off; a PDF is built twice,
 * first to measure it and then with filling. The lines must stay plain ASCII without parentheses,
 * because they go unescaped into PDF strings and lengths are counted in characters.
 */
const lines = [
  'Minutes of the meeting',
  'Everybody who came last time came again, and brought a friend.',
  'The tables stay where they are until the painters have finished.',
  'Cake: two sorts. Somebody should bring plates this time.',
  'Next meeting: the first Friday of the month, at seven.',
];

/** Exactly `size` bytes of plain text. */
export function makeText(variant: number, size: number): Buffer {
  const start = `${lines[0]} ${variant + 1}\n\n`;
  // A block has 241 characters, so one per 100 bytes is more than enough: 3000 bytes take 30
  // blocks, cut from 7230.
  return Buffer.from(start + `${lines.slice(1).join('\n')}\n\n`.repeat(size / 100)).subarray(0, size);
}

/** A document of one page and exactly `size` bytes. */
export function makePdf(variant: number, size: number): Buffer {
  const text = [`${lines[0]} ${variant + 1}`, ...lines.slice(1)]
    .map((line) => `(${line}) Tj 0 -22 Td`)
    .join(' ');
  const page = `BT /F1 14 Tf 60 760 Td ${text} ET`;
  const build = (filling: number) => {
    const objects = [
      '<< /Type /Catalog /Pages 2 0 R >>',
      '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
      '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
      `<< /Length ${page.length} >>\nstream\n${page}\nendstream`,
      '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
    ];
    let file = `%PDF-1.4\n%${'.'.repeat(filling)}\n`;
    const places = objects.map((object, index) => {
      // Taken after the filling was written, so the table of offsets stays right for any filling.
      const place = file.length;
      file += `${index + 1} 0 obj\n${object}\nendobj\n`;
      return `${String(place).padStart(10, '0')} 00000 n \n`;
    });
    // The fixed width keeps the length of the file from depending on the filling.
    const table = String(file.length).padStart(6, '0');
    const count = objects.length + 1;
    return `${file}xref\n0 ${count}\n0000000000 65535 f \n${places.join('')}trailer\n<< /Size ${count} /Root 1 0 R >>\nstartxref\n${table}\n%%EOF`;
  };
  return Buffer.from(build(size - build(0).length));
}
