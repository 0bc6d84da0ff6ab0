// `npm test`: installs what is missing, builds, checks style, imports and types, and runs the tests.
// `npm test -- mirror` runs the test files whose path holds the word.
import { prepare, run } from './prepare.mjs';

prepare({ forTests: true });
run('node', ['scripts/build.mjs']);
run('npm', ['run', '--silent', 'lint']);
run('npx', ['vitest', 'run', ...process.argv.slice(2)]);
