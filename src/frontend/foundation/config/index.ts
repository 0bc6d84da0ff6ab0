import { buildValues } from '../../../shared/build-values';
import { deriveBuildId } from '../../../shared/log-record';
import {
  buildRelease,
  type ReleaseChannelConfig,
  resolveReleaseChannelConfig,
} from '../../../shared/release-channel';

export { legalDocumentLinks, supportEmail, telegramAppsLink } from './productLinks';

// The configuration is fixed at build time and never read from the main process. Contradictory values
// throw here, before anything is shown.
const { VITE_APPSYNC_URL, VITE_TELEGRAM_AUTH_BOT_USERNAME, VITE_USE_LOCAL_GRAPHQL, VITE_LOCAL_GRAPHQL_URL } =
  buildValues.overrides;

/** The external services of the page's release channel. */
export const pageConfig: Readonly<ReleaseChannelConfig> = resolveReleaseChannelConfig({
  RELEASE_CHANNEL: buildValues.releaseChannel,
  VITE_APPSYNC_URL,
  VITE_TELEGRAM_AUTH_BOT_USERNAME,
  VITE_USE_LOCAL_GRAPHQL,
  VITE_LOCAL_GRAPHQL_URL,
});

/** Selects the support wording, and hides what production builds do not offer. */
export const isProductionChannel = pageConfig.channel === 'prod';

/** The build id in the page's log records and crash reports. */
export const rendererBuildId = deriveBuildId(buildRelease, 'renderer');
