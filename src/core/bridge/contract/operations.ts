import type { BulkProgressEvent, LegacyChatRepairReport } from '../../../shared/events';
import type {
  BulkMembershipJobInput,
  BulkMembershipJobRecord,
  BulkMembershipJobReport,
  BulkMembershipReportRequest,
} from '../../../shared/membership-jobs';
import type { Channel } from './kinds';

/** What the channels of the workspace commands, membership jobs and account deletion carry. */
export interface OperationsInvokes {
  'td:bulkMembershipJobs:create': Channel<BulkMembershipJobInput, BulkMembershipJobRecord>;
  'td:bulkMembershipJobs:list': Channel<void, BulkMembershipJobRecord[]>;
  'td:bulkMembershipJobs:report': Channel<BulkMembershipReportRequest, BulkMembershipJobReport>;
  'td:bulkMembershipJobs:pause': Channel<{ jobId: string }, void>;
  'td:bulkMembershipJobs:resume': Channel<{ jobId: string }, void>;
  'td:bulkMembershipJobs:cancel': Channel<{ jobId: string }, void>;
  'td:bulkMembershipJobs:dismiss': Channel<{ jobId: string }, void>;
  'td:bulkMembershipJobs:retryFailures': Channel<{ jobId: string }, void>;
  'org:createOrganization': Channel<unknown, unknown>;
  'org:updateOrganization': Channel<unknown, unknown>;
  'org:uploadOrganizationAvatar': Channel<unknown, unknown>;
  'org:removeOrganizationAvatar': Channel<unknown, unknown>;
  'org:startPrivilegedSession': Channel<unknown, unknown>;
  'account:deletionEligibility': Channel<unknown, unknown>;
  'account:deleteMyAccount': Channel<unknown, unknown>;
  'org:deleteOrganization': Channel<unknown, unknown>;
  'org:createSubgroup': Channel<unknown, unknown>;
  'org:updateSubgroup': Channel<unknown, unknown>;
  'org:deleteSubgroup': Channel<unknown, unknown>;
  'org:onboardChats': Channel<unknown, unknown>;
  'org:offboardChat': Channel<unknown, unknown>;
  'org:updateChatType': Channel<unknown, unknown>;
  'org:addChatToSubgroup': Channel<unknown, unknown>;
  'org:addChatsToSubgroup': Channel<unknown, unknown>;
  'org:removeChatFromSubgroup': Channel<unknown, unknown>;
  'org:addUsersToOrg': Channel<unknown, unknown>;
  'org:acceptWorkspaceInvitation': Channel<unknown, unknown>;
  'org:ignoreWorkspaceInvitation': Channel<unknown, unknown>;
  'org:addUsersToSubgroup': Channel<unknown, unknown>;
  'org:updateOrgMemberRole': Channel<unknown, unknown>;
  'org:assignSubgroupTeamLead': Channel<unknown, unknown>;
  'org:updateSubgroupMemberRole': Channel<unknown, unknown>;
  'org:removeUserFromOrg': Channel<unknown, unknown>;
  'org:removeUserFromSubgroup': Channel<unknown, unknown>;
  'org:activityCache': Channel<unknown, unknown>;
  'org:activityMore': Channel<unknown, unknown>;
  'org:activityRead': Channel<unknown, unknown>;
  'org:listOrgChangeLog': Channel<unknown, unknown>;
  'org:getOrgNotificationReadState': Channel<unknown, unknown>;
  'org:markOrgNotificationsRead': Channel<unknown, unknown>;
  'org:listLegacyChatRepairReports': Channel<unknown, unknown>;
  'org:dismissLegacyChatRepairReport': Channel<unknown, unknown>;
  'membershipWorkflow:start': Channel<unknown, unknown>;
  'membershipWorkflow:list': Channel<unknown, unknown>;
  'membershipWorkflow:get': Channel<unknown, unknown>;
  'membershipWorkflow:retry': Channel<unknown, unknown>;
  'org:saveOrganization': Channel<unknown, unknown>;
  'org:chatWorkflow': Channel<unknown, unknown>;
  'account:watchDeletionEligibility': Channel<unknown, unknown>;
  'account:unwatchDeletionEligibility': Channel<unknown, unknown>;
}

export interface OperationsEvents {
  'td:bulkMembershipJobsChanged': { jobId: string };
  'account:deletionEligibility': unknown;
  'org:legacyChatRepairReport': LegacyChatRepairReport;
  'bulk:progress': BulkProgressEvent;
  'membershipWorkflow:changed': unknown;
}
