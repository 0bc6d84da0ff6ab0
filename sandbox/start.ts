// `npm start`: the program on the sandbox's world, signed in, for looking at it without any account.
import { launchApp } from './launch';

const profile = process.env.ZULVO_SANDBOX_PROFILE ?? '.tmp/profile';
const app = await launchApp({ profile, attended: true });
console.log(`Zulvo is running on the sandbox; its profile is ${app.profile}`);
await app.signIn();
const { exitCode } = await app.ended;
process.exit(exitCode ?? 1);
