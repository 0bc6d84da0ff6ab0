// `npm start`: the program on the sandbox's world, signed in, for looking at it without any account.
import { createOutside, launchApp, type SandboxApp } from './launch';

const profile = process.env.ZULVO_SANDBOX_PROFILE ?? '.tmp/profile';
const [option, screenshot] = process.argv.slice(2);
if (option && (option !== '--screenshot' || !screenshot)) {
  console.error('Usage: npm start [-- --screenshot FILE]');
  process.exit(2);
}
const { DISPLAY, WAYLAND_DISPLAY } = process.env;
if (process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY) {
  console.log('There is no display here: the window opens on a virtual one.');
}

const world = await createOutside();
let app: SandboxApp;
do {
  app = await launchApp({ profile, world, attended: !screenshot });
  console.log(`Zulvo is running on the sandbox; its profile is ${app.profile}`);
  const signedIn = app.signIn().catch((error: Error) => console.error('Nobody is signed in:', error.message));
  if (screenshot) {
    await signedIn;
    await app.page.screenshot({ path: screenshot });
    await app.quit();
  }
  await app.ended;
} while (app.wantsRelaunch);
process.exit((await app.ended).exitCode ?? 1);
