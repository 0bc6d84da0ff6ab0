// `npm start`: the program in the sandbox's world, to try it without an account.
import { rmSync } from 'node:fs';
import { parseArgs } from 'node:util';
import type { Page } from 'playwright-core';
import { restOfAnimations } from './catalogue/animations';
import { createOutside, launchApp, type SandboxApp } from './launch';
import { awaitRest } from './restless/rest';

const THROW_AWAY_PROFILE = '.tmp/profile';
const PICTURE_SIZE = { width: 1280, height: 800 };
const LOADING_TIMEOUT_MS = 15_000;

function readOptions() {
  try {
    return parseArgs({ options: { 'signed-out': { type: 'boolean' }, screenshot: { type: 'string' } } })
      .values;
  } catch {
    console.error('Usage: npm start [-- [--signed-out] [--screenshot FILE]]');
    process.exit(2);
  }
}

/** Opens the group that holds every kind of message, and waits until it and the chats are shown with their pictures. */
async function showConversation(page: Page): Promise<void> {
  await page.setViewportSize(PICTURE_SIZE);
  await page.getByRole('button', { name: 'Expand folders' }).click();
  await page.locator('[data-list-row]', { hasText: 'Show and tell' }).click();
  await page.getByRole('log').waitFor();
  for (const sign of await awaitRest(page, LOADING_TIMEOUT_MS)) console.error(sign);
  await page.evaluate(restOfAnimations);
}

const { screenshot, 'signed-out': signedOut = false } = readOptions();
const { DISPLAY, WAYLAND_DISPLAY, ZULVO_SANDBOX_PROFILE } = process.env;
if (process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY) {
  console.log('There is no display here: the window opens on a virtual one.');
}
// Every start creates a new world, which would contradict the data that a profile has of an earlier one.
if (!ZULVO_SANDBOX_PROFILE) rmSync(THROW_AWAY_PROFILE, { recursive: true, force: true });

const world = await createOutside();
if (!screenshot) world.answerLate(Date.now());
const { phone, code, telegramPassword, password } = world.credentials;
const newcomer = world.credentialsOf(world.world.newcomerId);
if (signedOut) {
  console.log(`To sign in, type
  phone number       ${phone}
  Telegram code      ${code}
  Telegram password  ${telegramPassword}
  Zulvo password     ${password}
To create an account instead: phone number ${newcomer.phone}, Telegram code ${newcomer.code}.`);
} else console.log(`Where Zulvo asks for your password, it is ${password}`);
world.backend.signIn.onMail((mail) =>
  console.log(`E-mail to ${mail.to} (${mail.purpose}): the code is ${mail.code}`),
);

let app: SandboxApp;
// only at the first start: later the program has its session, or the user has signed out
let wantsSignIn = !signedOut;
do {
  app = await launchApp({
    profile: ZULVO_SANDBOX_PROFILE ?? THROW_AWAY_PROFILE,
    world,
    attended: !screenshot,
  });
  console.log(`Zulvo is running on the sandbox; its profile is ${app.profile}`);
  if (wantsSignIn)
    await app.signIn().catch((error: Error) => console.error('Nobody is signed in:', error.message));
  wantsSignIn = false;
  if (screenshot) {
    if (!signedOut) await showConversation(app.page).catch((error: Error) => console.error(error.message));
    await app.page.screenshot({ path: screenshot });
    await app.quit();
  }
  await app.ended;
} while (app.wantsRelaunch);
process.exit((await app.ended).exitCode ?? 1);
