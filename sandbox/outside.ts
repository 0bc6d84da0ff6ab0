import packageJson from '../package.json';
import type { BuildSecrets } from '../src/core/build-secrets';
import type { BuildValues } from '../src/shared/build-values';
import { type Backend, createBackend } from './backend';
import configuration from './build-values.json';
import type { SandboxApp } from './launch';
import { createTelegram, type SandboxTelegram } from './telegram';
import { generateWorld, type World, type WorldOptions } from './world';

export interface OutsideOptions {
  /** Who and what exists; by default the generated world. */
  world?: World | WorldOptions;
}

/** Everything around the program: Telegram, the workspace backend and the people who use both. */
export interface Outside {
  world: World;
  telegram: SandboxTelegram;
  backend: Backend;
  /** The build's values that lead a program here. */
  buildValues: { values: BuildValues; secrets: BuildSecrets };
  signIn(app: SandboxApp): Promise<void>;
  close(): Promise<void>;
}

export async function createOutside(options: OutsideOptions = {}): Promise<Outside> {
  const world = options.world && 'people' in options.world ? options.world : generateWorld(options.world);
  const backend = await createBackend({ world });
  const telegram = createTelegram({ world });
  const { secrets, ...values } = configuration;
  return {
    world,
    telegram,
    backend,
    buildValues: {
      values: {
        version: packageJson.version,
        commit: '',
        ...values,
        overrides: { APPSYNC_URL: backend.url },
      } as BuildValues,
      secrets,
    },
    signIn: (app) => signIn(app, world.userId, backend),
    async close() {
      await backend.close();
      telegram.close();
    },
  };
}

/** Does what the page's sign-in does: proves the Telegram account, hands out identity tokens, opens the session. */
async function signIn(app: SandboxApp, userId: string, backend: Backend): Promise<void> {
  await app.telegram.signIn();
  const token = () => backend.identity.token(userId);
  await app.page.exposeFunction('sandboxToken', token);
  await app.page.evaluate(() => {
    const { zulvo, sandboxToken } = window as unknown as {
      zulvo: { auth: { registerTokenProvider(provider: () => Promise<string>): unknown } };
      sandboxToken(): Promise<string>;
    };
    zulvo.auth.registerTokenProvider(sandboxToken);
  });
  await app.invoke('account:establish', { idToken: token() });
}
