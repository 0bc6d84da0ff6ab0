// Checks the imports between folders: a folder may import from the floors below it, never from those above.
import { readdirSync, readFileSync } from 'node:fs';
import { isBuiltin } from 'node:module';
import { join, posix } from 'node:path';
import { fileURLToPath } from 'node:url';

/** The main process, bottom first: each folder may import those before it. */
const mainFloors = [
  'package.json',
  'src/shared',
  'src/platform',
  'src/services',
  'src/core',
  'src/telegram',
  'src/sync',
  'src/domains',
  'src/operations',
  'src',
];

/**
 * The page: shared folders, bottom first, and on top of them independent columns. `shell` imports them all.
 */
const pageGround = ['foundation', 'telegram', 'workspace-kit', 'chat-management'];
const pageColumns = [['messages', 'conversation', 'chats'], ['contacts', 'workspace'], ['settings']];

const PAGE = 'src/frontend';
const BRIDGE = 'src/core/bridge';

const isIn = (path, folder) => path === folder || path.startsWith(`${folder}/`);
const mainFloorOf = (path) => mainFloors.findIndex((folder) => isIn(path, folder));
const pageFolderOf = (path) => path.split('/')[2];
const isTestKit = (path) => /\/testing(\/|\.tsx?$|$)/.test(path);

function mayImportInPage(from, to) {
  const [own, other] = [pageFolderOf(from), pageFolderOf(to)];
  if (own === 'shell' || own === 'main.tsx') return true;
  const floors = [...pageGround, ...(pageColumns.find((column) => column.includes(own)) ?? [])];
  return floors.includes(other) && floors.indexOf(other) <= floors.indexOf(own);
}

/**
 * Whether the file `from` may import `target`, as written in the file. Paths start at the project's folder.
 */
export function mayImport(from, target, typeOnly) {
  const runsInPage = isIn(from, PAGE) || isIn(from, BRIDGE) || isIn(from, 'src/shared');
  if (!target.startsWith('.')) return !(runsInPage && isBuiltin(target)) || isTestKit(from);

  const to = posix.join(posix.dirname(from), target);
  if (isTestKit(to) && !isTestKit(from)) return false;
  if (isIn(from, PAGE)) {
    if (isIn(to, PAGE)) return mayImportInPage(from, to);
    return isIn(to, 'src/shared') || (isIn(to, BRIDGE) && (typeOnly || isTestKit(from)));
  }
  // The page's types come from here, so whatever the bridge imports, the page sees.
  if (isIn(from, BRIDGE)) return isIn(to, BRIDGE) || isIn(to, 'src/shared') || to === 'src/platform/page-end';
  return !isIn(to, PAGE) && mainFloorOf(to) >= 0 && mainFloorOf(to) <= mainFloorOf(from);
}

/** The static and dynamic imports of a source text. */
export function importsOf(text) {
  const declared = text.matchAll(/^(?:import|export)( type)? ?(?:[\w*{}\s,$]*from )?'([^']+)'/gm);
  const dynamic = text.matchAll(/(typeof )?\bimport\(\s*['`]([^'`]+)['`]/g);
  return [...declared, ...dynamic].map(([, typeOnly, target]) => ({ target, typeOnly: Boolean(typeOnly) }));
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const root = fileURLToPath(new URL('..', import.meta.url));
  const wrong = readdirSync(join(root, 'src'), { recursive: true })
    .map((name) => `src/${name.replaceAll('\\', '/')}`)
    .filter((file) => /\.tsx?$/.test(file) && !/\.test\.tsx?$/.test(file))
    .flatMap((file) =>
      importsOf(readFileSync(join(root, file), 'utf8'))
        .filter(({ target, typeOnly }) => !mayImport(file, target, typeOnly))
        .map(({ target }) => `${file} imports ${target}`),
    );
  if (wrong.length > 0) {
    console.error(`These imports leave their floors:\n  ${wrong.join('\n  ')}`);
    process.exit(1);
  }
}
