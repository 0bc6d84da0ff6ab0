// Keeps the arrows between the folders: a folder imports from the floors below it, never from above.
import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join, normalize, relative } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/** The longest matching prefix decides. */
const floors = [
  ['package.json', 0],
  ['src/shared', 0],
  ['src/platform', 1],
  ['src/services', 2],
  ['src/core', 3],
  ['src/telegram', 4],
  ['src/sync', 5],
  ['src/domains', 6],
  ['src/operations', 7],
  ['src/frontend', 'page'],
  ['src', 8],
  ['sandbox', 9],
  ['tests', 9],
  ['bench', 9],
];
const floorOf = (path) => floors.find(([folder]) => path === folder || path.startsWith(`${folder}/`))?.[1];

function* sources(folder) {
  for (const entry of readdirSync(join(root, folder), { withFileTypes: true })) {
    const path = `${folder}/${entry.name}`;
    if (entry.isDirectory()) yield* sources(path);
    else if (/\.tsx?$/.test(entry.name) && !/\.test\.tsx?$/.test(entry.name)) yield path;
  }
}

function mayImport(from, to, typeOnly) {
  const [own, other] = [floorOf(from), floorOf(to)];
  if (own === 'page') {
    return other === 'page' || other === 0 || (typeOnly && to.startsWith('src/core/bridge'));
  }
  return other !== 'page' && other <= own;
}

const wrong = [];
for (const file of sources('src')) {
  const text = readFileSync(join(root, file), 'utf8');
  for (const [, typeOnly, , target] of text.matchAll(
    /^(?:import|export)( type)? ?([\w*{}\s,$]*from )?'(\.[^']+)'/gm,
  )) {
    const imported = relative(root, normalize(join(root, dirname(file), target)));
    if (!mayImport(file, imported, Boolean(typeOnly))) wrong.push(`${file} imports ${imported}`);
  }
}
if (wrong.length > 0) {
  console.error(`These imports go up a floor:\n  ${wrong.join('\n  ')}`);
  process.exit(1);
}
