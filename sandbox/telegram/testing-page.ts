import { createTestPage, type TestPage } from '../../src/telegram/gate/testing';
import type { World } from '../world';
import { createTelegram, type SandboxTelegram } from './index';

/** A page of the program with all its Telegram channels, signed in as the world's user and with every chat loaded. */
export async function openPage(
  world: World,
): Promise<{ telegram: SandboxTelegram; page: TestPage; close(): Promise<void> }> {
  const telegram = createTelegram({ world, signedIn: true });
  const page = await createTestPage({ port: telegram.port });
  const signedIn = new Promise<void>((resolve) => {
    page.runtime.onAuthorizationChanged((isAuthorized) => isAuthorized && resolve());
  });
  const client = page.runtime.ensureClient();
  await signedIn;
  page.activate(world.userId);
  const loadMore = () => client.invoke({ _: 'loadChats', limit: 100 });
  while ((await loadMore().catch(() => null)) !== null); // refused once the list is complete
  return {
    telegram,
    page,
    async close() {
      await page.dispose();
      telegram.close();
    },
  };
}
