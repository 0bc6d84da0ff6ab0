import { resolveReleaseChannelConfig } from '../../shared/release-channel';

/** The backend's GraphQL endpoint, fixed with the build. */
export const appsyncGraphqlUrl = requireEndpoint(resolveReleaseChannelConfig().graphqlUrl);

function requireEndpoint(url: string | undefined): string {
  if (!url) throw new Error('Missing APPSYNC_URL for AppSync client');
  return url;
}
