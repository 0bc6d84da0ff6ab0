/**
 * One file that brings the new version. The backend names no checksum for it, so its safety rests on HTTPS and on the
 * system's own checks of signatures and downloaded programs.
 */
export interface UpdateArtifact {
  url: string;
}

export type UpdatePlatform = 'win32' | 'darwin' | 'linux';

type ArtifactKind = 'exe' | 'msi' | 'dmg' | 'pkg' | 'deb' | 'rpm' | 'appimage' | 'zip' | 'nupkg';

/** The kinds that a platform can use, best first. */
const preferredKinds: Readonly<Record<UpdatePlatform, ArtifactKind[]>> = {
  win32: ['exe', 'msi', 'nupkg', 'zip'],
  darwin: ['dmg', 'pkg', 'zip'],
  linux: ['appimage', 'deb', 'rpm', 'zip'],
};

const installerKinds: readonly ArtifactKind[] = ['exe', 'msi', 'dmg', 'pkg', 'deb', 'rpm', 'appimage'];

export function isHttpsUrl(text: string): boolean {
  return URL.canParse(text) && new URL(text).protocol === 'https:';
}

/** What an artifact is, by the ending of its address. */
function artifactKind({ url }: UpdateArtifact): ArtifactKind | null {
  const ending = /\.(exe|msi|dmg|pkg|deb|rpm|appimage|zip|nupkg)$/i.exec(new URL(url).pathname)?.[1];
  return ending ? (ending.toLowerCase() as ArtifactKind) : null;
}

/** Whether the artifact installs the new version when it is opened. */
export function isInstallerArtifact(artifact: UpdateArtifact): boolean {
  const kind = artifactKind(artifact);
  return kind !== null && installerKinds.includes(kind);
}

/** The artifact that suits the platform best; the first one when none does. */
export function pickUpdateArtifact(
  artifacts: UpdateArtifact[],
  platform: UpdatePlatform,
): UpdateArtifact | undefined {
  for (const kind of preferredKinds[platform]) {
    const artifact = artifacts.find((candidate) => artifactKind(candidate) === kind);
    if (artifact) return artifact;
  }
  return artifacts[0];
}

export function findZipArtifact(artifacts: UpdateArtifact[]): UpdateArtifact | undefined {
  return artifacts.find((artifact) => artifactKind(artifact) === 'zip');
}
