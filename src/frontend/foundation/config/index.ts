import { buildValues } from '../../../shared/build-values';
import { deriveBuildId } from '../../../shared/log-record';
import {
  buildRelease,
  type ReleaseChannelConfig,
  resolveReleaseChannelConfig,
} from '../../../shared/release-channel';

export { legalDocumentLinks, supportEmail, telegramAppsLink } from './productLinks';

// The page goes by the values that it was built with and never asks the main process for them. Values that
// contradict each other end its script here, before anything is shown.
const { VITE_APPSYNC_URL, VITE_TELEGRAM_AUTH_BOT_USERNAME, VITE_USE_LOCAL_GRAPHQL, VITE_LOCAL_GRAPHQL_URL } =
  buildValues.overrides;

/** The outside services of the page's release channel. */
export const pageConfig: Readonly<ReleaseChannelConfig> = resolveReleaseChannelConfig({
  RELEASE_CHANNEL: buildValues.releaseChannel,
  VITE_APPSYNC_URL,
  VITE_TELEGRAM_AUTH_BOT_USERNAME,
  VITE_USE_LOCAL_GRAPHQL,
  VITE_LOCAL_GRAPHQL_URL,
});

/** Decides the support wording, and leaves out what production builds do not offer. */
export const isProductionChannel = pageConfig.channel === 'prod';

/** The build that the page's log records and crash reports name. */
export const rendererBuildId = deriveBuildId(buildRelease, 'renderer');
