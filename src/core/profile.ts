import { chmodSync, mkdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { ShellApp } from '../platform/shell';
import { buildReleaseChannel, parseReleaseChannel } from '../shared/release-channel';
import { buildSecrets } from './build-secrets';

export type ProfileNamespace = 'prod' | 'beta' | 'dev-prod' | 'dev';

/** Where one kind of run keeps its data. */
export interface ProfileLocation {
  namespace: ProfileNamespace;
  directoryName: string;
  /** The profile folder: everything that the program stores lies under it. */
  userDataPath: string;
}

const OWNER_ONLY = 0o700;

const productionDirectory = 'Zulvo';

const profileDirectories: Readonly<Record<ProfileNamespace, string>> = {
  prod: productionDirectory,
  beta: 'Zulvo Beta',
  'dev-prod': 'Zulvo Dev Prod',
  dev: 'Zulvo Dev',
};

export function resolveProfileLocation({
  appDataPath,
  isPackaged,
  environmentChannel = buildReleaseChannel,
}: {
  appDataPath: string;
  isPackaged: boolean;
  environmentChannel?: string;
}): ProfileLocation {
  const channel = parseReleaseChannel(environmentChannel);
  const unpackagedNamespace = channel === 'prod' ? 'dev-prod' : 'dev';
  const namespace = isPackaged ? channel : unpackagedNamespace;
  const directoryName = profileDirectories[namespace];
  return { namespace, directoryName, userDataPath: join(appDataPath, directoryName) };
}

/** Guards the production data against a mistake in the table above. */
export function assertSafeProfileMapping({ namespace, userDataPath }: ProfileLocation): void {
  if (namespace !== 'prod' && basename(userDataPath) === productionDirectory) {
    throw new Error(`Unsafe app profile mapping: ${namespace} resolved to production data`);
  }
}

/**
 * Makes the channel's profile folder the shell's data folder. Must run before anything reads or writes a
 * profile file and before the window creates its storage.
 */
export function applyProfileDirectory(
  app: Pick<ShellApp, 'isPackaged' | 'getPath' | 'setPath'>,
  environmentChannel: string = buildReleaseChannel,
): ProfileLocation {
  const location = resolveProfileLocation({
    appDataPath: app.getPath('appData'),
    isPackaged: app.isPackaged,
    environmentChannel,
  });
  assertSafeProfileMapping(location);

  const { namespace, userDataPath } = location;
  // Named first, so that a failure to write to it is told of this folder.
  app.setPath('userData', userDataPath);
  app.setPath('sessionData', userDataPath);
  mkdirSync(userDataPath, { recursive: true });
  chmodSync(userDataPath, OWNER_ONLY); // also a folder that an earlier version has left open
  if (app.getPath('userData') !== userDataPath || app.getPath('sessionData') !== userDataPath) {
    throw new Error(`The shell rejected the profile path of ${namespace}`);
  }
  return location;
}

/** The reverse-domain identifier that builds of a channel carry. */
export function resolveApplicationId(channel: string = buildReleaseChannel): string {
  return parseReleaseChannel(channel) === 'beta' ? buildSecrets.appIds.beta : buildSecrets.appIds.stable;
}
