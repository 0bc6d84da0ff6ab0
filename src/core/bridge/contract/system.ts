import type { Channel } from './kinds';

/** What the channels carry: files, dialogs, settings, feedback and diagnostics. */
export interface SystemInvokes {
  'feedback:submit': Channel<unknown, unknown>;
  'get-image-path': Channel<unknown, unknown>;
  'dialog:openFile': Channel<unknown, unknown>;
  'dialog:openDirectory': Channel<unknown, unknown>;
  'fs:readFile': Channel<unknown, unknown>;
  'dialog:saveFile': Channel<unknown, unknown>;
  'app:getDownloadsPath': Channel<unknown, unknown>;
  'fs:openPath': Channel<unknown, unknown>;
  'save-pasted-file': Channel<unknown, unknown>;
  'files:allowDroppedFile': Channel<unknown, unknown>;
  'files:isAllowed': Channel<unknown, unknown>;
  'settings:getGeneral': Channel<unknown, unknown>;
  'settings:setGeneral': Channel<unknown, unknown>;
  'settings:getDataStorage': Channel<unknown, unknown>;
  'settings:setDataStorage': Channel<unknown, unknown>;
  'observability:revealLogsFolder': Channel<unknown, unknown>;
  'observability:copyDebugInfo': Channel<unknown, unknown>;
  'observability:saveDiagnosticsZip': Channel<unknown, unknown>;
  'observability:getDebugInfo': Channel<unknown, unknown>;
  'observability:log': Channel<unknown, unknown>;
  'observability:rendererHeartbeat': Channel<unknown, unknown>;
  'export:chatHistory': Channel<unknown, unknown>;
}
