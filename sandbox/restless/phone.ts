/** The user's own phone: another device of the same Telegram account, which also shows what is true there. */
import type { SandboxTelegram } from '../telegram';
import { connect, deviceFolder, reached, type TestClient } from '../telegram/testing';

export interface Phone {
  ask: TestClient['send'];
  /** To be called before the program restarts, since Telegram numbers the files anew for an account's first device. */
  turnOff(): Promise<void>;
}

export async function turnOnPhone(telegram: SandboxTelegram): Promise<Phone> {
  const { folder, remove } = deviceFolder();
  const client = connect(telegram.otherDevices, folder);
  const isSignedIn = reached(client, 'authorizationStateReady');
  await telegram.signIn();
  await isSignedIn;
  telegram.acquaintDevices();
  // Telegram tells a device the places only of the chats that it has loaded
  await client.send('loadChats', { chat_list: { _: 'chatListMain' }, limit: 100 });
  return {
    ask: client.send,
    async turnOff() {
      await client.client.close();
      remove();
    },
  };
}
