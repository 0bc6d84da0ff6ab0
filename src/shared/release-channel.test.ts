/*
 * Checks how a release channel is read from text and how a build's values are resolved into one
 * configuration, both as tables of cases. Expected results are built from the exported channel
 * table itself, so they follow the build's values instead of repeating addresses. Values are
 * passed explicitly, which keeps the resolver's default argument out of play.
 */
import { describe, expect, it } from 'vitest';
import {
  type ChannelBuildValues,
  parseReleaseChannel,
  releaseChannelConfigs,
  resolveReleaseChannelConfig,
} from './release-channel';

const { prod, beta } = releaseChannelConfigs;

// Case and surrounding blanks are ignored, and a missing or empty name falls back to beta.
it.each([
  [' Stable ', 'prod'],
  ['prod', 'prod'],
  [undefined, 'beta'],
  ['', 'beta'],
  ['BETA', 'beta'],
])('reads the channel %j as %s', (text, channel) => {
  expect(parseReleaseChannel(text)).toBe(channel);
});

// "constructor" exists on every plain object's prototype, so it is refused only while the lookup
// accepts own keys alone. The message quotes the text as given, with its leading blank.
it.each(['dev', ' Production', 'constructor'])('refuses the unknown channel %j', (text) => {
  expect(() => parseReleaseChannel(text)).toThrow(`Unknown RELEASE_CHANNEL: ${text}`);
});

describe('resolving the channel configuration', () => {
  const own = 'https://own.example/graphql';

  // In the last row "TRUE" is not exactly "true" and the blank address trims to nothing, so
  // neither counts as an override.
  it.each<[string, ChannelBuildValues, object]>([
    ['nothing given', {}, beta],
    [
      'one endpoint given twice, with blanks',
      { APPSYNC_URL: ` ${own} `, VITE_APPSYNC_URL: own },
      { ...beta, graphqlUrl: own },
    ],
    [
      'a bot of its own',
      { VITE_TELEGRAM_AUTH_BOT_USERNAME: 'own_bot' },
      { ...beta, authBotUsername: 'own_bot' },
    ],
    [
      'production with its own values repeated',
      { RELEASE_CHANNEL: 'prod', VITE_RELEASE_CHANNEL: 'stable', APPSYNC_URL: prod.graphqlUrl },
      prod,
    ],
    [
      'local GraphQL not exactly switched on',
      { RELEASE_CHANNEL: 'prod', VITE_USE_LOCAL_GRAPHQL: 'TRUE', VITE_LOCAL_GRAPHQL_URL: ' ' },
      prod,
    ],
  ])('accepts %s', (_case, values, expected) => {
    expect(resolveReleaseChannelConfig(values)).toEqual(expected);
  });

  const channelsDiffer = 'Main and renderer release channels must match';
  const endpointsDiffer = 'Main and renderer GraphQL endpoints must match';
  const betaOnProduction = 'Beta configuration cannot use production services';
  const productionElsewhere =
    'Production configuration conflicts with endpoint, bot, or local GraphQL overrides';

  // Several rows name no channel and therefore run as beta.
  it.each<[string, ChannelBuildValues]>([
    [channelsDiffer, { RELEASE_CHANNEL: 'prod', VITE_RELEASE_CHANNEL: 'beta' }],
    ['Unknown RELEASE_CHANNEL: dev', { VITE_RELEASE_CHANNEL: 'dev' }],
    [endpointsDiffer, { APPSYNC_URL: own, VITE_APPSYNC_URL: `${own}/2` }],
    [betaOnProduction, { VITE_APPSYNC_URL: prod.graphqlUrl }],
    [betaOnProduction, { VITE_TELEGRAM_AUTH_BOT_USERNAME: prod.authBotUsername }],
    [productionElsewhere, { RELEASE_CHANNEL: 'prod', APPSYNC_URL: own }],
    [productionElsewhere, { RELEASE_CHANNEL: 'prod', VITE_TELEGRAM_AUTH_BOT_USERNAME: 'own_bot' }],
    [productionElsewhere, { RELEASE_CHANNEL: 'prod', VITE_USE_LOCAL_GRAPHQL: 'true' }],
    [productionElsewhere, { RELEASE_CHANNEL: 'prod', VITE_LOCAL_GRAPHQL_URL: 'http://localhost' }],
  ])('fails with "%s" for %j', (message, values) => {
    expect(() => resolveReleaseChannelConfig(values)).toThrow(message);
  });
});
