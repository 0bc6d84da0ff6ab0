/*
 * Decides when the program looks for an update and how it gets one. An opened session starts a
 * timer and a first check; a check asks the backend, reports what it learned and hands the
 * decision on, which ends in nothing, a message box, a quit or an installation. A newer version
 * goes to the system's updater on macOS if that is supported and the offer has a zip, and
 * otherwise to a downloaded installer or the browser. One flag here and one state of the native
 * update keep a check from starting while an earlier update is still busy.
 */
import type { DesktopShell } from '../../platform/shell';
import { type Clock, systemClock } from '../../shared/concurrency';
import { errorMessage } from '../../shared/error-text';
import type { StructuredLogger } from '../../shared/log-record';
import type { ReleaseChannel } from '../../shared/release-channel';
import type { QuitTriggerTracker } from '../process';
import {
  findZipArtifact,
  isHttpsUrl,
  isInstallerArtifact,
  pickUpdateArtifact,
  type UpdateArtifact,
} from './artifacts';
import { downloadInstaller, openInstaller } from './installer';
import { INSTALL_NOW, updateBoxes } from './message-boxes';
import { NativeMacUpdate } from './native-update';
import { UpdateBackend, type UpdateDecision, type UpdateGraphql, updatePlatform } from './update-backend';
import { endWithoutUpdate, quitForUpdate, type UpdateSurroundings, type WantedUpdate } from './update-run';
import { isVersionNewer } from './versions';

/**
 * Also the time after which an offer answered with "Later" can come back.
 */
const CHECK_INTERVAL_MS = 600_000;

export interface UpdateManagerOptions {
  shell: Pick<DesktopShell, 'app' | 'dialogs' | 'opener' | 'updater' | 'windows'>;
  gql: UpdateGraphql;
  channel: ReleaseChannel;
  installId: string;
  logger: StructuredLogger;
  quitTriggers: Pick<QuitTriggerTracker, 'mark'>;
  /** Shuts the main process down before the system's updater replaces the program. */
  prepareForInstall(): Promise<void>;
  clock?: Clock;
}

/** Regularly asks the backend whether the program should update, and carries out its decision. */
export class UpdateControlManager {
  private readonly backend: UpdateBackend;
  private readonly surroundings: UpdateSurroundings;
  private readonly native: NativeMacUpdate;
  private readonly clock: Clock;
  /**
   * Not null while the timer is set, which also tells a later session that the checks have begun.
   */
  private cancelTimer: (() => void) | null = null;
  /**
   * True from the start of a check until all that follows from it has ended, an open message box included.
   */
  private isRunning = false;

  constructor(private readonly options: UpdateManagerOptions) {
    const { logger, prepareForInstall, quitTriggers, shell } = options;
    this.clock = options.clock ?? systemClock;
    this.backend = new UpdateBackend({ ...options, app: shell.app });
    // Both ways of installing report through the same backend object as the checks.
    this.surroundings = { shell, backend: this.backend, logger, quitTriggers };
    this.native = new NativeMacUpdate({ ...this.surroundings, prepareForInstall });
  }

  /** True while the program ends to be replaced: nothing may open a window or hold the quit back then. */
  get quittingForInstall(): boolean {
    return this.native.quittingForInstall;
  }

  /** To be called for every opened session of an installed program: begins to check, with a check at once. */
  onSessionReady(): void {
    const { channel, gql, logger, shell } = this.options;
    // Without a sign-in not even the timer starts; a later session has to call again.
    if (!gql.hasToken()) return;
    const { executablePath, isPackaged, version } = shell.app;
    logger.info('update.session.ready', { channel, packaged: isPackaged, version, exePath: executablePath });
    void this.native.logShipItCacheSummary('update.session.shipit-cache');
    // A second timer would overwrite the function that cancels the first, which stop() could then
    // no longer reach.
    if (!this.cancelTimer) this.scheduleNextCheck();
    void this.checkNow();
  }

  /** Ends the checks; without effect on an installation for which the program is quitting already. */
  stop(): void {
    // The shutdown before a native installation may call this too, and must leave the feed server
    // and the timer alone.
    if (this.quittingForInstall) return;
    this.cancelTimer?.();
    this.cancelTimer = null;
    this.native.stopFeedServer();
  }

  /** One check, with everything that follows from it. Never fails: the next one tries again. */
  async checkNow(): Promise<void> {
    const { gql, logger } = this.options;
    if (this.isRunning || !gql.hasToken()) return;
    // The native update goes on after the check that began it has returned, so isRunning does not
    // cover it.
    if (this.native.isUnderWay) {
      logger.info('update.check.skip', { reason: 'native-in-flight' });
      return;
    }
    // Nothing is awaited between the test of this flag and this line, so two calls cannot both get
    // through.
    this.isRunning = true;
    try {
      const decision = await this.backend.checkForUpdate();
      const { latestVersion, minSupportedVersion, rollout } = decision;
      const targetVersion = latestVersion;
      // Cannot throw, so a lost report does not stop the update; awaiting it keeps CHECK ahead of
      // OFFERED.
      await this.backend.recordEvent('CHECK', { targetVersion });
      logger.info('update.check.result', {
        decision: decision.decision,
        latestVersion,
        minSupportedVersion,
        reason: rollout?.reason,
      });
      if (decision.decision === 'NONE') return;
      // Sent before the version and the files are looked at, so it also counts offers that are
      // then dropped, such as 1.2.0 on 1.2.0.
      await this.backend.recordEvent('OFFERED', { targetVersion });
      await this.handleDecision(decision);
    } catch (error) {
      logger.warn('update.check.failed', { error });
    } finally {
      this.isRunning = false;
    }
  }

  private scheduleNextCheck(): void {
    this.cancelTimer = this.clock.after(CHECK_INTERVAL_MS, () => {
      // Set again before the check, so neither a slow check nor an open box delays the next tick;
      // a tick during a running check is skipped, not made up for.
      this.scheduleNextCheck();
      void this.checkNow();
    });
  }

  private shouldUseNativeMacUpdater(): boolean {
    const { app, updater } = this.options.shell;
    return app.platform === 'darwin' && app.isPackaged && updater.isSupported();
  }

  private async handleDecision({ decision, ...offer }: UpdateDecision): Promise<void> {
    const { logger, shell } = this.options;
    const { app, dialogs } = shell;
    // An empty version is read as 0, so an offer without one is not newer than 1.2.0.
    const latestVersion = offer.latestVersion ?? '';
    const isBlocked = decision === 'BLOCKED';
    const required = isBlocked || decision === 'FORCE';
    // Prevents a step back: a forced 1.1.9 on 1.2.0 is logged and dropped. A block still ends the
    // program, since the running version may not be used.
    if (!isVersionNewer(latestVersion, app.version)) {
      logger.warn('update.rejected.not-newer', { latestVersion, currentVersion: app.version, decision });
      if (!isBlocked) return;
      await dialogs.message(updateBoxes.versionBlocked(offer.notes));
      quitForUpdate(this.options, 'update-required-failure');
      return;
    }

    const artifacts = (offer.artifacts ?? []).filter(({ url }) => isHttpsUrl(url));
    // Without the native updater a zip gets no preference, and the choice is left to the
    // platform's rules.
    const zip = this.shouldUseNativeMacUpdater() ? findZipArtifact(artifacts) : undefined;
    const artifact = zip ?? pickUpdateArtifact(artifacts, updatePlatform(app.platform));
    if (!artifact) {
      // An optional update without a usable file is passed over without a word.
      if (!required) return;
      await dialogs.message(updateBoxes.noInstaller());
      quitForUpdate(this.options, 'update-required-failure');
      return;
    }

    // Has to be asked before required, which is true for a block as well.
    if (isBlocked) {
      await dialogs.message(updateBoxes.versionBlocked(offer.notes));
    } else if (required) {
      // The answer is not read: whichever button closes the box, the installation follows.
      await dialogs.message(
        updateBoxes.updateRequired(offer.minSupportedVersion ?? latestVersion, offer.notes),
      );
    } else {
      const answer = await dialogs.message(updateBoxes.updateAvailable(latestVersion, offer.notes));
      if (answer !== INSTALL_NOW) return;
    }
    const wanted: WantedUpdate = { version: latestVersion, notes: offer.notes ?? '', required };
    if (zip) await this.native.performMacNativeUpdate(zip, wanted);
    else await this.performInstallFlow(artifact, wanted);
  }

  private async performInstallFlow(artifact: UpdateArtifact, wanted: WantedUpdate): Promise<void> {
    const { logger, shell } = this.options;
    const targetVersion = wanted.version;
    // Bound, because recordEvent reads its options and the installation from this.
    const report = this.backend.recordEvent.bind(this.backend);
    try {
      await report('DOWNLOAD_STARTED', { targetVersion });
      if (!isInstallerArtifact(artifact)) {
        await shell.opener.openExternal(artifact.url);
        // Reported once the address is handed over; the browser's own download is not followed.
        await report('DOWNLOAD_SUCCESS', { targetVersion });
        if (wanted.required) quitForUpdate(this.options, 'update-install');
        return;
      }
      const path = await downloadInstaller(shell, artifact);
      await report('DOWNLOAD_SUCCESS', { targetVersion });
      await report('INSTALL_STARTED', { targetVersion });
      const outcome = await openInstaller(shell, path);
      await report('INSTALL_SUCCESS', { targetVersion });
      // A started installer waits for the program to go; an opened one leaves an optional update to the user.
      if (outcome === 'started' || wanted.required) quitForUpdate(this.options, 'update-install');
    } catch (error) {
      const failure = errorMessage(error);
      logger.error('update.install.failed', { error });
      // Awaited before the next step, which may quit the program. An optional update just ends
      // there, and a later check can offer it again.
      await report('INSTALL_FAILED', { targetVersion, errorCode: 'INSTALL_FAILED', errorMessage: failure });
      await endWithoutUpdate(this.surroundings, wanted, failure);
    }
  }
}
