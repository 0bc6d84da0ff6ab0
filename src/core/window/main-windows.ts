import type { DesktopShell, ShellContents, ShellKeyPress, ShellWindow } from '../../platform/shell';
import { isPackagedProduction } from '../../shared/release-channel';
import type { MainObservability } from '../observability';
import { isExternalUrl, isTrustedAppUrl, type WindowEnvironment } from './environment';
import { buildApplicationMenu, buildEditMenu } from './menus';
import { createPermissionRules } from './permissions';

const backgroundColor = '#111213';

export interface MainWindowsOptions {
  shell: Pick<DesktopShell, 'app' | 'windows' | 'session' | 'menus' | 'opener'>;
  environment: WindowEnvironment;
  observability: Pick<MainObservability, 'logger' | 'crashReporter'>;
}

/** Opens the program's windows, and keeps their pages to what they may do. */
export class MainWindows {
  private readonly isLockedDown: boolean;
  private hasCreatedWindow = false;
  /** The first page load of the process has finished or failed; only that one is timed and logged. */
  private hasLoadedPage = false;

  constructor(private readonly options: MainWindowsOptions) {
    this.isLockedDown = isPackagedProduction(options.shell.app.isPackaged);
  }

  /** Sets the rules of the session and the application menu; once, before the first window. */
  install(): void {
    this.installApplicationMenu();
    this.installPermissionHandlers();
  }

  /** Opens a window and starts to load its page, without waiting for the load. */
  async createMainWindow(): Promise<ShellWindow> {
    const { shell, environment, observability } = this.options;
    const endSpan = this.hasCreatedWindow
      ? () => {}
      : observability.crashReporter.startSpan('ready_to_first_window', 'app.window.create');
    this.hasCreatedWindow = true;
    const window = await shell.windows
      .create({
        page: environment.pagePath,
        bridgeScript: environment.bridgeScript,
        icon: environment.icon,
        width: 800,
        height: 600,
        minWidth: 640,
        minHeight: 600,
        backgroundColor,
        titleBarOverlay:
          shell.app.platform === 'darwin'
            ? undefined
            : { color: backgroundColor, symbolColor: '#FFFFFF', height: 36 },
        developerTools: !this.isLockedDown,
      })
      .finally(endSpan);
    window.contents.setZoomFactor(1);
    this.hardenWebContents(window.contents);
    if (!this.hasLoadedPage) this.observeFirstLoad(window.contents);
    return window;
  }

  private installApplicationMenu(): void {
    const { app, menus } = this.options.shell;
    if (this.isLockedDown) menus.setApplicationMenu(buildApplicationMenu(app.platform));
  }

  private installPermissionHandlers(): void {
    this.options.shell.session.setPermissionRules(
      createPermissionRules({
        isTrustedRendererUrl: (url) => isTrustedAppUrl(url, this.options.environment),
        isAllowedExternalUrl: isExternalUrl,
      }),
    );
  }

  private installEditContextMenu(contents: ShellContents): void {
    const { shell } = this.options;
    contents.setEditMenu((context) =>
      buildEditMenu(context, shell.app.platform, {
        replaceMisspelling: (word) => contents.replaceMisspelling(word),
        addToDictionary: (word) => shell.session.addToDictionary(word),
      }),
    );
  }

  private hardenWebContents(contents: ShellContents): void {
    const { shell, environment } = this.options;
    this.installEditContextMenu(contents);
    if (this.isLockedDown) contents.setKeyFilter(isDeveloperShortcut);
    contents.setNavigationRule((url) => isTrustedAppUrl(url, environment));
    contents.setNewWindowHandler((url) => {
      if (!isExternalUrl(url)) return;
      shell.opener.openExternal(url).catch((error: unknown) => {
        this.options.observability.logger.warn('External link could not be opened', error);
      });
    });
  }

  private observeFirstLoad(contents: ShellContents): void {
    const { logger, crashReporter } = this.options.observability;
    const endSpan = crashReporter.startSpan('window_created_to_did_finish_load', 'app.window.load');
    const settle = () => {
      this.hasLoadedPage = true;
      endSpan();
      for (const stop of listeners) stop();
    };
    const listeners = [
      contents.on('load-finished', () => {
        settle();
        logger.info('Main window loaded');
      }),
      contents.on('load-failed', ({ code, description, url }) => {
        settle();
        logger.error('Main window failed to load', { code, desc: description, url });
      }),
      contents.on('destroyed', endSpan),
    ];
  }
}

/** The keys that open developer tools or reload the page; an installed production program keeps them from it. */
export function isDeveloperShortcut({ key, control, shift, alt, meta }: ShellKeyPress): boolean {
  switch (key.toLowerCase()) {
    case 'f12':
    case 'f5':
      return true;
    case 'i':
    case 'j':
      return (control && shift) || (meta && alt);
    case 'c':
      // With Control and Shift it formats code in the editor; a window without developer tools opens none for it.
      return meta && alt;
    case 'r':
      return control || meta;
    default:
      return false;
  }
}
