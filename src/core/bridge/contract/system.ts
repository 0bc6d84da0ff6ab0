import type { DebugInfo } from '../../../shared/debug-info';
import type { FileFilter } from '../../../shared/file-filter';
import type { LogLevel } from '../../../shared/log-record';
import type { DataStoragePreferences, GeneralPreferences } from '../../../shared/preferences';
import type { Channel } from './kinds';

export interface SaveDialogRequest {
  /** The path to propose; wins over the two below. */
  defaultPath?: string;
  /** The name to propose, in `defaultDirectory` or else in the downloads folder. */
  defaultFileName?: string;
  defaultDirectory?: string;
  filters?: FileFilter[];
}

/** `revealed`: the file is of a risky type and was shown in its folder instead. */
export type OpenPathResult = { ok: true; revealed?: true } | { error: string };

export interface ChatExportRequest {
  chat_id: number | string;
  format: 'json' | 'html';
  /** Unix seconds of the oldest and the newest message wanted. */
  from_date?: number | null;
  to_date?: number | null;
}

export type ChatExportResult =
  { success: true; path: string; messageCount: number } | { canceled: true } | { error: string };

export interface FeedbackRequest {
  category: 'BUG' | 'IDEA' | 'IMPROVEMENT' | 'OTHER';
  title: string;
  message: string;
}

export interface FeedbackReceipt {
  feedbackId: string;
  deliveredAt: string;
}

/** What the page reports about itself every minute. */
export interface RendererHeartbeat {
  online?: boolean;
  /** How late the timer of the heartbeat came, in ms. */
  driftMs?: number;
  domNodeCount?: number;
  counters?: Record<string, number>;
  jsHeapUsedMb?: number;
  jsHeapTotalMb?: number;
  jsHeapLimitMb?: number;
  /** The memory of the page's process; added by the bridge. */
  rendererPrivateMb?: number;
  backlogCount?: number;
}

/** What the channels carry: files, dialogs, settings, feedback and diagnostics. */
export interface SystemInvokes {
  'feedback:submit': Channel<FeedbackRequest, FeedbackReceipt>;
  /** A path becomes the address under which the page can load it. */
  'get-image-path': Channel<string, string>;
  /** The path of the chosen file, which the page may read from then on; null when cancelled. */
  'dialog:openFile': Channel<FileFilter[] | undefined, string | null>;
  'dialog:openDirectory': Channel<void, string | null>;
  'fs:readFile': Channel<string, Uint8Array>;
  /** The chosen path, good for one export; null when cancelled. */
  'dialog:saveFile': Channel<SaveDialogRequest | undefined, string | null>;
  /** Empty when the system has no such folder. */
  'app:getDownloadsPath': Channel<void, string>;
  'fs:openPath': Channel<string, OpenPathResult>;
  /** The only channel with two arguments: the bytes, then the file's name. */
  'save-pasted-file': Channel<Uint8Array | ArrayBuffer, string | null>;
  'files:allowDroppedFile': Channel<string, string | null>;
  'files:isAllowed': Channel<string, boolean>;
  'settings:getGeneral': Channel<void, GeneralPreferences>;
  'settings:setGeneral': Channel<Partial<GeneralPreferences> | undefined, GeneralPreferences>;
  'settings:getDataStorage': Channel<void, DataStoragePreferences>;
  'settings:setDataStorage': Channel<Partial<DataStoragePreferences> | undefined, DataStoragePreferences>;
  /** The system's error text, empty on success. */
  'observability:revealLogsFolder': Channel<void, string>;
  /** The text that was put on the clipboard. */
  'observability:copyDebugInfo': Channel<void, string>;
  /** The path of the saved archive; null when cancelled. */
  'observability:saveDiagnosticsZip': Channel<void, string | null>;
  'observability:getDebugInfo': Channel<void, DebugInfo>;
  /** A log record as JSON; false when it was refused. */
  'observability:log': Channel<{ level: LogLevel; line: string }, boolean>;
  'observability:rendererHeartbeat': Channel<RendererHeartbeat, boolean>;
  'export:chatHistory': Channel<ChatExportRequest, ChatExportResult>;
}
