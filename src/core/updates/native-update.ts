/*
 * Runs an update through the system's updater, which works by events. A run starts a local feed
 * server and points the updater to it; the "downloaded" event then closes the server, shuts the
 * main process down, closes the windows and lets the updater replace the program. Errors before
 * that point end the run, report it to the backend and continue without the update. The state, the
 * wanted version and the feed server are shared between the calls and the event handlers, so they
 * are changed before the first await of a step wherever a second call could interfere.
 */
import { readdir } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { errorMessage } from '../../shared/error-text';
import { resolveApplicationId } from '../profile';
import type { UpdateArtifact } from './artifacts';
import { type FeedServer, startFeedServer } from './feed-server';
import { updateBoxes } from './message-boxes';
import { endWithoutUpdate, type UpdateSurroundings, type WantedUpdate } from './update-run';

export interface NativeUpdateOptions extends UpdateSurroundings {
  /** Shuts the main process down, so that the program can be replaced under it. */
  prepareForInstall(): Promise<void>;
}

/** An update by the updater of macOS: it downloads the new version from our feed and replaces the program. */
export class NativeMacUpdate {
  /**
   * Goes from idle to in-flight when a run begins and to ready once the download is complete. A
   * failed download leads back to idle, but ready is never left again.
   */
  private state: 'idle' | 'in-flight' | 'ready' = 'idle';
  /**
   * Kept after a run has ended, since updater events carry no reference to the run they belong to.
   */
  private wanted: WantedUpdate | null = null;
  private feedServer: FeedServer | null = null;
  /**
   * Set while the shutdown is being prepared, so that parallel callers can wait for the same
   * attempt.
   */
  private installPreparation: Promise<void> | null = null;
  /**
   * Stays true after a successful preparation and is reset when the preparation fails, which
   * allows another attempt.
   */
  private isQuittingForInstall = false;
  /** The system's service that puts the new version in place. */
  private readonly serviceName = `${resolveApplicationId()}.ShipIt`;

  /**
   * The listeners are attached once for the object's life, not per run, so a second run does not
   * handle each event twice.
   */
  constructor(private readonly options: NativeUpdateOptions) {
    this.attachNativeUpdaterListeners();
  }

  /** True from the download's beginning to the end of the run, or until the download has failed. */
  get isUnderWay(): boolean {
    return this.state !== 'idle';
  }

  get quittingForInstall(): boolean {
    return this.isQuittingForInstall;
  }

  /** Points the system's updater to the new version; its events start the next steps. */
  async performMacNativeUpdate(artifact: UpdateArtifact, wanted: WantedUpdate): Promise<void> {
    const { backend, logger, shell } = this.options;
    if (this.isUnderWay) {
      logger.info('update.native.skip', { reason: 'already-in-flight' });
      return;
    }
    this.wanted = wanted;
    // Set before the first await, so a second call made meanwhile is turned away by the check
    // above.
    this.state = 'in-flight';
    try {
      const address = await this.startFeedServer(artifact, wanted);
      // Awaited inside the try block: if the event cannot be recorded, the updater is not asked
      // and the run counts as a failed setup.
      await backend.recordEvent('DOWNLOAD_STARTED', { targetVersion: wanted.version });
      shell.updater.checkFeed(address);
    } catch (error) {
      logger.error('update.native.setup-failed', { error });
      await this.fail('NATIVE_UPDATER_SETUP_FAILED', error);
    }
  }

  stopFeedServer(): void {
    if (!this.feedServer) return;
    this.options.logger.info('update.native.feed-server.stopping');
    this.feedServer.close();
    this.feedServer = null;
  }

  /** Logs the files that the system's updater has left behind, which help to explain a failed update. */
  async logShipItCacheSummary(event: string): Promise<void> {
    const { logger, shell } = this.options;
    if (shell.app.platform !== 'darwin') return;
    const baseDir = join(homedir(), 'Library', 'Caches', this.serviceName);
    try {
      const entries = await readdir(baseDir, { withFileTypes: true }).catch(
        (error: NodeJS.ErrnoException) => {
          // A missing folder is an ordinary result, logged as exists: false with empty findings.
          // Other errors, such as denied access, go to the outer catch and become a warning, so
          // this diagnosis does not stop an installation.
          if (error.code === 'ENOENT') return null;
          throw error;
        },
      );
      const names = entries?.map(({ name }) => name) ?? [];
      logger.info(event, {
        baseDir,
        exists: entries !== null,
        hasStatePlist: names.includes('ShipItState.plist'),
        hasStdoutLog: names.includes('ShipIt_stdout.log'),
        hasStderrLog: names.includes('ShipIt_stderr.log'),
        updateDirs: (entries ?? [])
          .filter((entry) => entry.isDirectory() && entry.name.startsWith('update.'))
          .map(({ name }) => name),
      });
    } catch (error) {
      logger.warn(`${event}.failed`, { error, baseDir });
    }
  }

  private async startFeedServer({ url }: UpdateArtifact, { version, notes }: WantedUpdate): Promise<string> {
    // Closes a server left from an earlier run, since the field holds one and the old one could no
    // longer be closed.
    this.stopFeedServer();
    this.feedServer = await startFeedServer({ url, name: version, notes });
    const { address, port } = this.feedServer;
    // Only the port is logged, because the full address contains the random path that protects the
    // feed.
    this.options.logger.info('update.native.feed-server.listening', { port });
    return address;
  }

  private attachNativeUpdaterListeners(): void {
    const { logger, shell } = this.options;
    const { updater } = shell;
    // A function, not a value: the listeners are attached before any version is wanted and must
    // read the current one when an event arrives.
    const version = () => this.wanted?.version;
    updater.on('checking', () => logger.info('update.native.checking', { version: version() }));
    updater.on('available', () => logger.info('update.native.available', { version: version() }));
    updater.on('not-available', () => {
      // The state is logged before endDownload can reset it to idle.
      logger.warn('update.native.not-available', {
        version: version(),
        nativeUpdateInFlight: this.state === 'in-flight',
        nativeUpdateReady: this.state === 'ready',
      });
      this.endDownload();
    });
    updater.on('downloaded', ({ releaseName }) => {
      // An empty release name also falls back to the wanted version. The event handler cannot
      // wait, so the installation runs on by itself.
      void this.installDownloaded(releaseName || version() || 'unknown');
    });
    updater.on('error', (error) => {
      logger.error('update.native.error', { error });
      void this.fail('NATIVE_UPDATER_ERROR', error);
    });
  }

  /** Installs at once, whether or not the update is required: the user has agreed before the download. */
  private async installDownloaded(version: string): Promise<void> {
    const { backend, logger } = this.options;
    logger.info('update.native.downloaded', { version });
    this.stopFeedServer();
    // From here on a late updater error no longer resets the state, because endDownload gives up
    // only a run that is in-flight.
    this.state = 'ready';
    await backend.recordEvent('DOWNLOAD_SUCCESS', { targetVersion: version });
    await backend.recordEvent('INSTALL_STARTED', { targetVersion: version });
    await this.quitAndInstallNativeUpdate(version);
  }

  private async fail(
    errorCode: 'NATIVE_UPDATER_SETUP_FAILED' | 'NATIVE_UPDATER_ERROR',
    error: unknown,
  ): Promise<void> {
    const failure = errorMessage(error);
    // Read before the awaits below: endDownload can make the state idle, so a new run may replace
    // the field while the backend is being told.
    const { wanted } = this;
    this.endDownload();
    await this.options.backend.recordEvent('INSTALL_FAILED', {
      targetVersion: wanted?.version,
      errorCode,
      errorMessage: failure,
    });
    // Without a wanted update, for instance after an updater error before the first run, there is
    // nothing to continue from, and the failure is just recorded.
    if (wanted) await endWithoutUpdate(this.options, wanted, failure);
  }

  private endDownload(): void {
    if (this.state === 'in-flight') this.state = 'idle';
    this.stopFeedServer();
  }

  /** Shuts the program down and has it replaced; callers that ask meanwhile share the attempt. */
  private quitAndInstallNativeUpdate(version: string): Promise<void> {
    if (this.installPreparation) return this.installPreparation;
    // Reached when an earlier attempt has finished preparing and the program is about to quit; a
    // second shutdown must not start. After a failed preparation both checks let a new attempt
    // through.
    if (this.isQuittingForInstall) return Promise.resolve();
    this.installPreparation = this.prepareAndInstall(version).finally(() => {
      this.installPreparation = null;
    });
    return this.installPreparation;
  }

  private async prepareAndInstall(version: string): Promise<void> {
    const { backend, logger, shell } = this.options;
    const { app, dialogs, updater, windows } = shell;
    this.isQuittingForInstall = true;
    // The list is taken before the shutdown, so windows that prepareForInstall closes are still in
    // it and need the isDestroyed check below.
    const open = windows.all();
    logger.info('update.native.quit-and-install.begin', {
      windowCount: open.length,
      version,
      currentVersion: app.version,
      exePath: app.executablePath,
    });
    await this.logShipItCacheSummary('update.native.quit-and-install.shipit-cache');
    try {
      await this.options.prepareForInstall();
    } catch (error) {
      // Reset first, before the slower report and the message box, so that a new quit is not
      // mistaken for one that installs. The state stays ready, as the download is still there.
      this.isQuittingForInstall = false;
      logger.error('update.native.quit-and-install.prepare-failed', { error });
      await backend.recordEvent('INSTALL_FAILED', {
        targetVersion: version,
        errorCode: 'NATIVE_UPDATER_PREPARE_FAILED',
        errorMessage: errorMessage(error),
      });
      await dialogs.message(updateBoxes.updateWaiting());
      return;
    }
    for (const window of open) if (!window.isDestroyed()) window.close();
    logger.info('update.native.quit-and-install.windows-closed', {
      remainingWindowCount: windows.all().length,
    });
    // Must happen while this process still lives; its failure is only logged, since the updater
    // may well start the service without it.
    await this.scheduleShipItKickstartFallback();
    // Deferred to a later turn of the event loop, so this method can finish and installPreparation
    // is cleared before the program quits.
    setImmediate(() => {
      logger.info('update.native.quit-and-install.dispatch', { version });
      // The cause has to be recorded before quitAndInstall sets the quit in motion.
      this.options.quitTriggers.mark('update-install');
      updater.quitAndInstall();
    });
  }

  /** Starts the system's install service a moment after the program has gone, in case it did not start by itself. */
  private async scheduleShipItKickstartFallback(): Promise<void> {
    const { logger, shell } = this.options;
    const { serviceName } = this;
    // Not every platform has getuid, hence the optional call and the check for undefined.
    const uid = process.getuid?.();
    if (shell.app.platform !== 'darwin' || uid === undefined) return;
    // The two seconds count from the start of this shell, not from the program's exit. For user
    // 501 the target is gui/501/ followed by the service name. A failing launchctl is silenced and
    // the shell still ends with success.
    const command = `sleep 2; launchctl kickstart -k gui/${uid}/${serviceName} >/dev/null 2>&1 || true`;
    try {
      await shell.updater.startDetached('/bin/sh', ['-c', command]);
      logger.info('update.native.shipit-kickstart.scheduled', { serviceName, uid });
    } catch (error) {
      logger.warn('update.native.shipit-kickstart.failed', { error, serviceName });
    }
  }
}
