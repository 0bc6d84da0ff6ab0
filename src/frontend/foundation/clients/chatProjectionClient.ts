import type { BulkMembershipRequest, BulkMembershipResult } from '../../../shared/bulk-membership';
import { sliceInto } from '../../../shared/slices';
import type { UserSummary } from '../../../shared/telegram-records';
import { forward } from './forward';

/** Rows of a page of a chat list. */
export const chatListPageSize = 50;
/** The main process answers no more rows of a list at once. */
export const MAX_PAGE_ROWS = 200;
/** The main process rejects reads of more users. */
export const MAX_USERS_PER_READ = 600;

const projection = () => window.zulvo.chats.projection;

/** Reads of Telegram's mirror, membership jobs and forum topics. */
export const chatProjectionClient = {
  ...forward(projection, [
    'listChats',
    'getChatSummaries',
    'searchChats',
    'searchTelegramEntities',
    'listFolders',
    'getUnreadCounts',
    'getUser',
    'getBasicGroup',
    'getBasicGroupFullInfo',
    'getSupergroup',
    'getSupergroupFullInfo',
    'onChanged',
    'getOrgChatPage',
    'getOrgChatSubgroupUnreadCounts',
    'getWorkspaceSubgroupCounts',
    'listForumTopics',
    'listBulkMembershipJobs',
    'getBulkMembershipJobReport',
    'onBulkMembershipJobsChanged',
  ]),

  /** Reads stored users, however many, in batches. */
  async getUsers({ userIds }: { userIds: readonly (string | number)[] }): Promise<UserSummary[]> {
    const slices = sliceInto(userIds, MAX_USERS_PER_READ);
    return (await Promise.all(slices.map((slice) => projection().getUsers({ userIds: slice })))).flat();
  },

  /** Fails when the main process reports that nothing was attempted. */
  async bulkAddUsersToChats(request: BulkMembershipRequest): Promise<BulkMembershipResult> {
    const answer = await projection().bulkAddUsersToChats(request);
    if (answer && 'error' in answer && answer.error) throw new Error(answer.error);
    return answer as BulkMembershipResult;
  },

  pauseBulkMembershipJob: (jobId: string) => projection().pauseBulkMembershipJob({ jobId }),
  resumeBulkMembershipJob: (jobId: string) => projection().resumeBulkMembershipJob({ jobId }),
  cancelBulkMembershipJob: (jobId: string) => projection().cancelBulkMembershipJob({ jobId }),
  dismissBulkMembershipJob: (jobId: string) => projection().dismissBulkMembershipJob({ jobId }),
  retryBulkMembershipJobFailures: (jobId: string) => projection().retryBulkMembershipJobFailures({ jobId }),

  // The topic requests go to Telegram itself; a refusal is returned as { error, code } instead of thrown.
  ...forward(
    () => window.zulvo.chats.actions,
    [
      'createForumTopic',
      'editForumTopic',
      'toggleForumTopicIsClosed',
      'toggleForumTopicIsPinned',
      'deleteForumTopic',
    ],
  ),
};
