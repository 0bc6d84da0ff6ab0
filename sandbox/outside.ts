import { createHash, X509Certificate } from 'node:crypto';
import packageJson from '../package.json';
import type { BuildSecrets } from '../src/core/build-secrets';
import type { BuildValues } from '../src/shared/build-values';
import type { Clock } from '../src/shared/concurrency';
import { type Backend, createBackend } from './backend';
import configuration from './build-values.json';
import { runSignInBot } from './sign-in-bot';
import { createTelegram, type SandboxTelegram } from './telegram';
import { generateWorld, type World, type WorldOptions } from './world';

export interface OutsideOptions {
  /** The people and data; by default the generated world. */
  world?: World | WorldOptions;
  /** Telegram's clock, used for its rate limits; by default the real one. */
  telegramClock?: Clock;
  /** How many contacts each workspace has; by default a share of its members. */
  contactCount?: number;
}

/** What a person types to sign in. */
export interface Credentials {
  /** In international form, with the leading plus sign. */
  phone: string;
  /** The login code that Telegram sends. */
  code: string;
  /** The initial password of the Zulvo account; empty for somebody without one. */
  password: string;
  /** The password of Telegram's two-step verification; empty for somebody without it. */
  telegramPassword: string;
}

/** Everything around the program: Telegram, the workspace backend and the people who use both. */
export interface Outside {
  world: World;
  telegram: SandboxTelegram;
  backend: Backend;
  /** The build's values that make a program connect to this sandbox. */
  buildValues: { values: BuildValues; secrets: BuildSecrets };
  /** The rules and flags that make the program's browser connect to this sandbox. */
  browser: { hostRules: string[]; browserFlags: string[] };
  /** The user's. */
  credentials: Credentials;
  credentialsOf(personId: string): Credentials;
  /**
   * Makes Telegram and the backend answer as late as the real ones do, until the returned function is called. The seed
   * chooses the delays.
   */
  answerLate(seed: number): () => void;
  close(): Promise<void>;
}

export async function createOutside(options: OutsideOptions = {}): Promise<Outside> {
  const world = options.world && 'people' in options.world ? options.world : generateWorld(options.world);
  const backend = await createBackend({ world, contactCount: options.contactCount });
  const telegram = createTelegram({ world, clock: options.telegramClock });
  const { secrets, ...values } = configuration;
  const stopBot = runSignInBot(values.channels.beta.authBotUsername, telegram, backend.signIn);
  const credentialsOf = (personId: string): Credentials => {
    const phone = world.people.find(({ id }) => id === personId)?.phoneNumber;
    if (!phone) throw new Error(`Nobody here has the id ${personId}`);
    return {
      phone,
      code: telegram.codeFor(phone),
      password: world.accounts.find(({ phoneNumber }) => phoneNumber === phone)?.password ?? '',
      telegramPassword: (personId === world.userId && world.telegram.password?.text) || '',
    };
  };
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
    browser: browserRoute(backend),
    credentials: credentialsOf(world.userId),
    credentialsOf,
    answerLate(seed) {
      const undo = [telegram.answerLate(seed), backend.answerLate(seed)];
      return () => {
        for (const end of undo) end();
      };
    },
    async close() {
      stopBot();
      await backend.close();
      telegram.close();
    },
  };
}

/**
 * Maps the hosts of the sign-in and of the maps to the backend's port, so that the page needs no
 * other URLs or content policy.
 */
function browserRoute(backend: Backend): Outside['browser'] {
  const { region, authInitUrl, authCheckUrl } = configuration.channels.beta;
  const hosts = [
    `cognito-idp.${region}.amazonaws.com`,
    new URL(authInitUrl).host,
    new URL(authCheckUrl).host,
    new URL(configuration.mapTileUrl).host,
  ];
  const publicKey = new X509Certificate(backend.certificate).publicKey.export({
    type: 'spki',
    format: 'der',
  });
  return {
    hostRules: [...new Set(hosts)].map((host) => `MAP ${host} ${new URL(backend.url).host}`),
    browserFlags: [
      `--ignore-certificate-errors-spki-list=${createHash('sha256').update(publicKey).digest('base64')}`,
      '--no-proxy-server', // a proxy would resolve the hosts itself
    ],
  };
}
