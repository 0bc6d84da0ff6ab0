/**
 * The page's end of the message channel, as the shell hands it to the bridge script. The script runs before
 * the page's own scripts and finds it under the name `shellPageEnd`; the page itself never sees it.
 */
export interface ShellPageEnd {
  /** Asks the main process; fails with an error whose message is that of the handler's error. */
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  /** Sends a one-way message. */
  send(channel: string, ...args: unknown[]): void;
  on(channel: string, listener: (event: unknown, payload: unknown) => void): void;
  removeListener(channel: string, listener: (event: unknown, payload: unknown) => void): void;
  /** The local path of a file that the user dropped on the window or picked; empty when there is none. */
  pathForFile(file: File): Promise<string>;
  /** The private memory of the page's process in KiB. */
  privateMemoryKb(): Promise<number>;
}
