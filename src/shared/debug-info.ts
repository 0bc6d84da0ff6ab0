/** What the program reports about itself for a support request. */
export interface DebugInfo {
  appVersion: string;
  buildId: string;
  bootId: string;
  platform: string;
  osVersion: string;
  arch: string;
  packaged: boolean;
  channel: string;
  syncStatus: string;
  /** ISO time, or "unknown". */
  lastSyncAt: string;
  syncErrorCode: string;
  websocketConnected: boolean;
  tdlibConnected: boolean;
  backlogCount: number | 'unknown';
  installationId: string;
  orgIdHash: string;
  sentryLastEventId: string;
}
