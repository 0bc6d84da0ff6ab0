import type { ReleaseChannelConfig } from './release-channel';

/**
 * What is fixed when the program is built, the same for both halves. The page carries it too,
 * so no secret stands here (see `src/core/build-secrets.ts` for those).
 */
export interface BuildValues {
  /** The application's version, from package.json. */
  version: string;
  /** The commit that the build was made from, 40 hexadecimal digits; empty when unknown. */
  commit: string;
  /** True for a program that users install, false for a run from a development tree. */
  packaged: boolean;
  /** The release channel of the build, as written in the build configuration. */
  releaseChannel: string;
  /** The record of each release channel. */
  channels: { prod: ReleaseChannelConfig; beta: ReleaseChannelConfig };
  /** Overrides that a build may carry; checked for consistency when a script loads. */
  overrides: ChannelBuildOverrides;
  /** The address that crash reports go to; empty switches them off. Never shown or logged. */
  crashReportDsn: string;
  /**
   * The publisher in the certificate of the Windows installers; an installer signed by anybody else is
   * refused.
   */
  installerPublisher: string;
  /** The public map tile server, as "https://host/{z}/{x}/{y}.png". */
  mapTileUrl: string;
  /** The public map site that places link to, as "https://host". */
  mapSiteUrl: string;
}

export interface ChannelBuildOverrides {
  APPSYNC_URL?: string;
  VITE_RELEASE_CHANNEL?: string;
  VITE_APPSYNC_URL?: string;
  VITE_TELEGRAM_AUTH_BOT_USERNAME?: string;
  VITE_USE_LOCAL_GRAPHQL?: string;
  VITE_LOCAL_GRAPHQL_URL?: string;
}

// Replaced by the build (scripts/build.mjs) and by the test runner's configuration.
declare const __ZULVO_BUILD__: BuildValues;

export const buildValues: BuildValues = __ZULVO_BUILD__;
