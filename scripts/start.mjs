// `npm start`: installs what is missing, builds, and runs the program on the sandbox.
// `npm start -- --signed-out` opens the sign-in and prints what to type.
// `npm start -- --screenshot FILE` saves what the window shows and quits.
import { prepare, run } from './prepare.mjs';

prepare();
run('node', ['scripts/build.mjs']);
run('node', ['dist/sandbox/start.js', ...process.argv.slice(2)]);
