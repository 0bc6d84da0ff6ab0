// `npm start`: the program on the sandbox's world, signed in, for looking at it without any account.
import { createOutside, launchApp, type SandboxApp } from './launch';

const profile = process.env.ZULVO_SANDBOX_PROFILE ?? '.tmp/profile';
const world = await createOutside();

let app: SandboxApp;
do {
  app = await launchApp({ profile, world, attended: true });
  console.log(`Zulvo is running on the sandbox; its profile is ${app.profile}`);
  app.signIn().catch((error: Error) => console.error('Nobody is signed in:', error.message));
  await app.ended;
} while (app.wantsRelaunch);
process.exit((await app.ended).exitCode ?? 1);
