/*
 * Gathers the operation families of the backend into one list and builds them all from the same
 * services, so that they work on one world, one clock and one set of accounts.
 */
import { contactChangeOperations } from '../contacts/change-operations';
import { contactLabelOperations } from '../contacts/label-operations';
import { contactReadOperations } from '../contacts/read-operations';
import { contactSyncOperations } from '../contacts/sync-operations';
import { accountOperations } from './account';
import { activityOperations } from './activity';
import { avatarOperations } from './avatars';
import { bulkJobOperations } from './bulk-jobs';
import { changeLogOperations } from './change-log';
import { changeOperations } from './changes';
import { chatOperations } from './chats';
import type { OperationFamily, Services } from './family';
import { feedbackOperations } from './feedback';
import { memberOperations } from './members';
import { organizationOperations } from './organizations';
import { subgroupOperations } from './subgroups';
import { syncOperations } from './sync';

/**
 * A family counts only once it is listed here; an import alone adds neither its schema nor its
 * resolvers.
 */
const families = [
  changeOperations,
  syncOperations,
  activityOperations,
  changeLogOperations,
  organizationOperations,
  subgroupOperations,
  chatOperations,
  memberOperations,
  bulkJobOperations,
  avatarOperations,
  accountOperations,
  feedbackOperations,
  contactSyncOperations,
  contactReadOperations,
  contactChangeOperations,
  contactLabelOperations,
];

/** All operations of the backend, one file for each family. */
export function operationFamilies(services: Services): OperationFamily[] {
  // Each call builds the families anew, along with the state they hold: the remembered team lead
  // assignments of `memberOperations`, for example, are not shared between two calls.
  return families.map((family) => family(services));
}
