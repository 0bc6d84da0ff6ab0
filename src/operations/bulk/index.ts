// Commands on many items: short lists are sent in ordinary mutations, long ones through a job at the backend.
// Both report their progress on `bulk:progress`.

import type { WorkspaceBackend } from '../backend';
import type { ServerJobServices } from './server-jobs';

export { CHUNK_SIZE, runChunkedOperation, runChunkedOrgOperation } from './chunked';
export { bulkJobClientId, bulkLabels, type ProgressServices, startProgress } from './progress';
export { needsServerJob, runServerJob } from './server-jobs';

/** The services that both ways need. */
export interface BulkServices extends ServerJobServices {
  backend: WorkspaceBackend;
}
