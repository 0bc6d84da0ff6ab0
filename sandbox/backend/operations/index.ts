import { chatOperations } from './chats';
import type { OperationFamily, Services } from './family';
import { memberOperations } from './members';
import { organizationOperations } from './organizations';
import { subgroupOperations } from './subgroups';
import { syncOperations } from './sync';

export { workspaceTypes } from './workspace-types';

/** Everything that the backend answers, one file a family. */
export function operationFamilies(services: Services): OperationFamily[] {
  return [syncOperations, organizationOperations, subgroupOperations, memberOperations, chatOperations].map(
    (family) => family(services),
  );
}
