// One message to many recipients. The page reaches it through two pseudo-methods of Telegram's request format, which
// the gate refuses for now.

import type { FileAccessGuard } from '../../core/files';
import { codedError } from '../../shared/coded-error';
import type { BulkMessagingDispatch } from '../../telegram/gate/tdlib-gate';
import type { SendRequest } from '../../telegram/requests';
import type { ProgressServices } from '../bulk';
import type { BulkMessageRequest } from './recipient';
import { previewBulkMessage, sendBulkMessages } from './sender';

export interface CampaignServices extends ProgressServices {
  files: Pick<FileAccessGuard, 'isPathAllowedForPage'>;
}

type Operation = (tdInvoke: SendRequest, request: BulkMessageRequest) => Promise<object>;

export function createBulkMessagingDispatch(services: CampaignServices): BulkMessagingDispatch {
  const operations = new Map<string, Operation>([
    ['bulkMessaging.preview', previewBulkMessage],
    ['bulkMessaging.send', (tdInvoke, request) => sendBulkMessages(services, tdInvoke, request)],
  ]);

  async function run(operation: Operation, tdInvoke: SendRequest, request: BulkMessageRequest) {
    const { attachedFilePaths, attachedFilePath } = request;
    for (const path of [...(attachedFilePaths ?? []), ...(attachedFilePath ? [attachedFilePath] : [])]) {
      if (!(await services.files.isPathAllowedForPage(path))) throw codedError('LOCAL_FILE_NOT_ALLOWED');
    }
    return operation(tdInvoke, request);
  }

  return ({ method, params, tdInvoke }) => {
    const operation = operations.get(method);
    if (!operation) return { handled: false };
    return { handled: true, result: run(operation, tdInvoke, params as BulkMessageRequest) };
  };
}
