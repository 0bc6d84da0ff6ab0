/*
 * Passes file requests on to the account's files, which keep track of the downloads.
 */
import { type Handlers, ok } from './handlers';

export const fileRequests = {
  getFile: ({ file_id }, { account }) => account.files.get(file_id),

  getRemoteFile: ({ remote_file_id }, { account }) => account.files.byRemoteId(remote_file_id),

  async downloadFile({ file_id, synchronous = false }, { account, parameters }) {
    const { file, end } = account.files.download(file_id, parameters.filesDirectory);
    // Otherwise the file is returned while its download may still be running. A failure of the
    // awaited download fails the request.
    if (synchronous) await end;
    return file;
  },

  cancelDownloadFile({ file_id }, { account }) {
    account.files.cancelDownload(file_id);
    return ok;
  },

  deleteFile({ file_id }, { account }) {
    account.files.delete(file_id);
    return ok;
  },
} satisfies Handlers;
