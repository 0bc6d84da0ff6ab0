/*
 * Wraps the two GraphQL operations about updates in typed calls on a client that is passed in. The
 * constructor fixes the variables that describe the installation, and both calls send them: a
 * check as its whole input, a report with the event and its details added. The two fail
 * differently: a check throws when the request fails or brings no decision, so its caller must
 * catch, while a report only leaves a warning in the log.
 */
import type { ShellApp } from '../../platform/shell';
import type { StructuredLogger } from '../../shared/log-record';
import type { ReleaseChannel } from '../../shared/release-channel';
import type { UpdateArtifact, UpdatePlatform } from './artifacts';

/**
 * The rollout's percent, bucket and allowed are asked for but have no place in UpdateDecision;
 * code that needs them must add them there first.
 */
const checkForUpdate = `query CheckForUpdate($input: UpdateCheckInput!) {
  checkForUpdate(input: $input) {
    decision
    latestVersion
    minSupportedVersion
    notes
    rollout {
      percent
      bucket
      allowed
      reason
    }
    artifacts {
      type
      url
      expiresIn
    }
  }
}`;

const recordUpdateEvent = `mutation RecordUpdateEvent($input: RecordUpdateEventInput!) {
  recordUpdateEvent(input: $input)
}`;

export interface UpdateDecision {
  /** "NONE", "FORCE" or "BLOCKED"; anything else offers an optional update. */
  decision: string;
  latestVersion?: string | null;
  minSupportedVersion?: string | null;
  /** Shown to the user. */
  notes?: string | null;
  rollout?: { reason?: string | null } | null;
  artifacts?: UpdateArtifact[] | null;
}

export type UpdateEvent =
  | 'CHECK'
  | 'OFFERED'
  | 'DOWNLOAD_STARTED'
  | 'DOWNLOAD_SUCCESS'
  | 'INSTALL_STARTED'
  | 'INSTALL_SUCCESS'
  | 'INSTALL_FAILED';

export interface UpdateEventDetails {
  targetVersion?: string | null;
  errorCode?:
    | 'NATIVE_UPDATER_SETUP_FAILED'
    | 'NATIVE_UPDATER_ERROR'
    | 'NATIVE_UPDATER_PREPARE_FAILED'
    | 'INSTALL_FAILED';
  errorMessage?: string;
}

/** The part of the GraphQL client that updates need. */
export interface UpdateGraphql {
  /** Whether somebody is signed in. */
  hasToken(): boolean;
  request<Data>(document: string, variables: Record<string, unknown>): Promise<Data>;
}

export interface UpdateBackendOptions {
  gql: UpdateGraphql;
  app: Pick<ShellApp, 'platform' | 'arch' | 'version'>;
  channel: ReleaseChannel;
  installId: string;
  logger: Pick<StructuredLogger, 'warn'>;
}

export function updatePlatform(platform: NodeJS.Platform): UpdatePlatform {
  // Any other system counts as Linux: "freebsd" becomes "linux".
  return platform === 'win32' || platform === 'darwin' ? platform : 'linux';
}

/** Asks the backend about updates for this installation, and reports their results. */
export class UpdateBackend {
  private readonly installation: Record<string, string>;

  constructor(private readonly options: UpdateBackendOptions) {
    const { app, channel, installId } = options;
    // Read once, since none of it changes while the program runs.
    this.installation = {
      channel,
      platform: updatePlatform(app.platform),
      arch: app.arch,
      currentVersion: app.version,
      installId,
    };
  }

  async checkForUpdate(): Promise<UpdateDecision> {
    const { checkForUpdate: decision } = await this.options.gql.request<{
      checkForUpdate: UpdateDecision | null;
    }>(checkForUpdate, { input: this.installation });
    // Callers take the decision apart at once, so a null must end here with a message that
    // explains it.
    if (!decision) throw new Error('The backend made no decision about updates');
    return decision;
  }

  /** Never fails: an update goes on even when the backend cannot be told. */
  async recordEvent(event: UpdateEvent, details: UpdateEventDetails = {}): Promise<void> {
    // The defaults also replace undefined, so the input names these three fields in every report,
    // with null where nothing was given.
    const { targetVersion = null, errorCode = null, errorMessage = null } = details;
    const input = { event, ...this.installation, targetVersion, errorCode, errorMessage };
    try {
      await this.options.gql.request(recordUpdateEvent, { input });
    } catch (error) {
      this.options.logger.warn('update.telemetry.failed', { event, error });
    }
  }
}
