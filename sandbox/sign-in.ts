import { setTimeout as delay } from 'node:timers/promises';
import type { SandboxApp } from './launch';

const POLL_MS = 20;
const SIGN_IN_TIMEOUT_MS = 40_000;

/**
 * Stores the results of a sign-in on the device, a Telegram session and a session of the user pool, and waits
 * until the page has found them and opened the account.
 */
export async function signIn(app: SandboxApp): Promise<void> {
  const deadline = performance.now() + SIGN_IN_TIMEOUT_MS;
  const until = async (awaited: string, isSo: () => Promise<boolean>) => {
    while (!(await isSo())) {
      if (performance.now() > deadline) throw new Error(`The sign-in waited in vain for ${awaited}`);
      await delay(POLL_MS);
    }
  };
  await app.telegram.signIn();
  // after a reset the page empties the storage of the tokens, and would take the new ones with it
  await until('the page to finish a reset', async () => {
    const { resetCompleted } = await app.invoke('auth:consumeCompletedAccountReset');
    return !resetCompleted;
  });
  if (await storePoolSession(app)) await app.page.reload();
  await until('the account to open', async () => (await app.invoke('account:getState')).state === 'active');
}

/** Returns false when the device already has a valid session of the user. */
async function storePoolSession({ invoke, backend, world: { world } }: SandboxApp): Promise<boolean> {
  const account = world.accounts.find(({ telegramUserId }) => telegramUserId === world.userId);
  if (!account) throw new Error('The user of this world has no Zulvo account');
  const { generation } = await invoke('secure-auth:available');
  const held = await invoke('secure-auth:get', { key: backend.signIn.refreshTokenKey(account), generation });
  if (held !== null && backend.signIn.honours(held)) return false;
  for (const [key, value] of Object.entries(backend.signIn.storedSession(account))) {
    await invoke('secure-auth:set', { key, value, generation });
  }
  return true;
}
