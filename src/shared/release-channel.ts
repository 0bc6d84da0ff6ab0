import { buildValues, type ChannelBuildOverrides } from './build-values';

export type ReleaseChannel = 'prod' | 'beta';

/** The outside services that the builds of one release channel talk to. */
export interface ReleaseChannelConfig {
  channel: ReleaseChannel;
  /** HTTPS address of the backend's GraphQL endpoint. */
  graphqlUrl: string;
  /** HTTPS address of the sign-in start function. */
  authInitUrl: string;
  /** HTTPS address of the sign-in check function. */
  authCheckUrl: string;
  /** The identity provider's user pool. */
  userPoolId: string;
  /** The application's client in that pool. */
  userPoolClientId: string;
  /** The identity provider's region; its regional endpoint is built from it. */
  region: string;
  /** Telegram username of the sign-in bot. */
  authBotUsername: string;
  /** Domains of the service that gives out the icons of web sites: for requests, and for the pictures themselves. */
  faviconDomains: { service: string; content: string };
}

/** What a build may fix about its channel; both halves of one build must agree. */
export interface ChannelBuildValues extends ChannelBuildOverrides {
  RELEASE_CHANNEL?: string;
}

export const releaseChannelConfigs: Readonly<Record<ReleaseChannel, ReleaseChannelConfig>> =
  buildValues.channels;

const channelNames: Readonly<Record<string, ReleaseChannel>> = {
  '': 'beta',
  beta: 'beta',
  prod: 'prod',
  stable: 'prod',
};

/** The channel that a text names; a missing one is `beta`, so that nothing reaches production by omission. */
export function parseReleaseChannel(text: string | null | undefined): ReleaseChannel {
  const name = (text ?? '').trim().toLowerCase();
  if (!Object.hasOwn(channelNames, name)) throw new Error(`Unknown RELEASE_CHANNEL: ${text}`);
  return channelNames[name]!;
}

/** The release channel of this build. */
export const buildReleaseChannel: ReleaseChannel = parseReleaseChannel(buildValues.releaseChannel);

/** Names this build in logs and crash reports: its version and its commit. */
export const buildRelease = `${buildValues.version}+${buildValues.commit}`;

/** The services to talk to, overrides applied. Throws when the build's values contradict each other. */
export function resolveReleaseChannelConfig(
  values: ChannelBuildValues = { ...buildValues.overrides, RELEASE_CHANNEL: buildValues.releaseChannel },
): ReleaseChannelConfig {
  const channel = parseReleaseChannel(values.RELEASE_CHANNEL);
  if (values.VITE_RELEASE_CHANNEL && parseReleaseChannel(values.VITE_RELEASE_CHANNEL) !== channel) {
    throw new Error('Main and renderer release channels must match');
  }

  const endpoints = [values.APPSYNC_URL, values.VITE_APPSYNC_URL]
    .map((endpoint) => endpoint?.trim())
    .filter((endpoint) => !!endpoint);
  if (new Set(endpoints).size > 1) throw new Error('Main and renderer GraphQL endpoints must match');

  const [graphqlUrl] = endpoints;
  const authBotUsername = values.VITE_TELEGRAM_AUTH_BOT_USERNAME;
  const { prod } = releaseChannelConfigs;
  if (channel === 'beta' && (graphqlUrl === prod.graphqlUrl || authBotUsername === prod.authBotUsername)) {
    throw new Error('Beta configuration cannot use production services');
  }
  const leavesProduction =
    (graphqlUrl && graphqlUrl !== prod.graphqlUrl) ||
    (authBotUsername && authBotUsername !== prod.authBotUsername) ||
    values.VITE_USE_LOCAL_GRAPHQL === 'true' ||
    values.VITE_LOCAL_GRAPHQL_URL?.trim();
  if (channel === 'prod' && leavesProduction) {
    throw new Error('Production configuration conflicts with endpoint, bot, or local GraphQL overrides');
  }

  const base = releaseChannelConfigs[channel];
  return {
    ...base,
    graphqlUrl: graphqlUrl ?? base.graphqlUrl,
    authBotUsername: authBotUsername || base.authBotUsername,
  };
}

export function isProductionChannel(channel: string = buildReleaseChannel): boolean {
  return parseReleaseChannel(channel) === 'prod';
}

/** True for the program as customers have it: installed, and of the production channel. */
export function isPackagedProduction(isPackaged: boolean): boolean {
  return isPackaged && isProductionChannel();
}
