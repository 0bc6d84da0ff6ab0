/*
 * Checks the import rules by sending short source texts through the parser and its findings
 * through the rule, so every row covers both. The paths are only strings to these functions, and
 * the files they name need not exist. The rows cover the page's floors and columns, the bridge,
 * test kits, Node's own modules and the main process.
 */
import { expect, test } from 'vitest';
import { importsOf, mayImport } from './check-floors.mjs';

/**
 * The depth matters: from src/frontend/chats/room, '../../messages/list' resolves to
 * src/frontend/messages/list.
 */
const page = (folder: string) => `src/frontend/${folder}/room/file.ts`;

test.each([
  [page('foundation'), "import { a } from '../../shell/root';", false],
  [page('foundation'), "import { a } from 'node:fs';", false],
  [page('foundation'), "const a = await import('../../../sync');", false],
  [page('foundation'), "import { a } from '../../../core/bridge/bridge';", false],
  [page('foundation'), "import type { A } from '../../../core/bridge/contract';", true],
  [page('foundation'), "import { a } from '../testing';", false],
  [page('chats'), "export {\n  a,\n  b,\n} from '../../messages/list';", true],
  [page('chats'), "import { a } from '../../contacts/list';", false],
  [page('messages'), "const a = lazy(() => import('../../conversation/pane'));", false],
  [page('settings'), "import { a } from '../../chat-management/folders';", true],
  [page('shell'), "import '../../workspace/page';", true],
  ['src/core/bridge/contract/file.ts', "import type { A } from '../../account';", false],
  ['src/shared/file.ts', "import { a } from 'node:crypto';", false],
  ['src/telegram/file.ts', "import { a } from '../sync';", false],
  ['src/program/file.ts', "import { a } from '../../sandbox/launch';", false],
  ['src/operations/file.ts', "import { a } from '../sync';", true],
])('%s with %j: allowed is %s', (file, source, allowed) => {
  const verdicts = importsOf(source).map(({ target, typeOnly }) => mayImport(file, target, typeOnly));
  // Comparing whole lists also fails a row whose import the parser misses or finds twice.
  expect(verdicts).toEqual([allowed]);
});
