/*
 * Types the requests that change workspaces, run bulk membership jobs and membership workflows,
 * and delete the account, together with the events pushed about them. Many workspace commands
 * answer with an `OrgPatchBatch`, while creating an organization answers with its new id. Requests
 * that steer a running job, such as pause or cancel, answer with nothing, so their effect has to
 * be learned from the change event and a fresh list or report. Deleting an organization, a
 * subgroup or the account needs the `Privileged` fields in the payload. The contract's index
 * merges both maps with those of the other areas.
 */
import type { BulkProgressEvent, LegacyChatRepairReport } from '../../../shared/events';
import type {
  BulkMembershipJobInput,
  BulkMembershipJobRecord,
  BulkMembershipJobReport,
  BulkMembershipReportRequest,
} from '../../../shared/membership-jobs';
import type { MembershipWorkflow, MembershipWorkflowInput } from '../../../shared/membership-workflows';
import type {
  AccountDeletionAnswer,
  AccountDeletionEligibility,
  AddChatsToSubgroupRequest,
  AddUsersToOrgRequest,
  AddUsersToSubgroupRequest,
  AssignSubgroupTeamLeadRequest,
  AvatarUploadInput,
  ChatCommand,
  ChatCommandResult,
  CreateOrganizationRequest,
  CreateSubgroupRequest,
  DeletionEligibilityEvent,
  InSubgroup,
  InWorkspace,
  OnboardChatsRequest,
  OnboardChatsResult,
  OrganizationSaveRequest,
  OrganizationSaveResult,
  OrgChangeLogPage,
  OrgChangeLogRequest,
  OrgNotificationReadState,
  Privileged,
  PrivilegedSession,
  PrivilegedSessionRequest,
  SubgroupChatRequest,
  SubgroupMemberRequest,
  UpdateChatTypeRequest,
  UpdateOrganizationRequest,
  UpdateOrgMemberRoleRequest,
  UpdateSubgroupMemberRoleRequest,
  UpdateSubgroupRequest,
  WorkspaceChatRequest,
  WorkspaceMemberRequest,
} from '../../../shared/workspace-commands';
import type { ActivityCacheView, OrgPatchBatch } from '../../../shared/workspace-records';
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
  'org:createOrganization': Channel<CreateOrganizationRequest, { ok: true; orgId: string }>;
  'org:updateOrganization': Channel<UpdateOrganizationRequest, OrgPatchBatch>;
  'org:uploadOrganizationAvatar': Channel<AvatarUploadInput, OrgPatchBatch>;
  'org:removeOrganizationAvatar': Channel<InWorkspace, OrgPatchBatch>;
  'org:startPrivilegedSession': Channel<PrivilegedSessionRequest, PrivilegedSession>;
  'account:deletionEligibility': Channel<void, AccountDeletionEligibility>;
  'account:deleteMyAccount': Channel<Privileged, AccountDeletionAnswer>;
  'org:deleteOrganization': Channel<InWorkspace & Privileged, OrgPatchBatch>;
  'org:createSubgroup': Channel<CreateSubgroupRequest, OrgPatchBatch>;
  'org:updateSubgroup': Channel<UpdateSubgroupRequest, OrgPatchBatch>;
  'org:deleteSubgroup': Channel<InSubgroup & Privileged, OrgPatchBatch>;
  'org:onboardChats': Channel<OnboardChatsRequest, OnboardChatsResult>;
  'org:offboardChat': Channel<WorkspaceChatRequest, OrgPatchBatch>;
  'org:updateChatType': Channel<UpdateChatTypeRequest, OrgPatchBatch>;
  'org:addChatToSubgroup': Channel<SubgroupChatRequest, OrgPatchBatch>;
  'org:addChatsToSubgroup': Channel<AddChatsToSubgroupRequest, OrgPatchBatch>;
  'org:removeChatFromSubgroup': Channel<SubgroupChatRequest, OrgPatchBatch>;
  'org:addUsersToOrg': Channel<AddUsersToOrgRequest, OrgPatchBatch>;
  'org:acceptWorkspaceInvitation': Channel<InWorkspace, OrgPatchBatch>;
  'org:ignoreWorkspaceInvitation': Channel<InWorkspace, OrgPatchBatch>;
  'org:addUsersToSubgroup': Channel<AddUsersToSubgroupRequest, OrgPatchBatch>;
  'org:updateOrgMemberRole': Channel<UpdateOrgMemberRoleRequest, OrgPatchBatch>;
  'org:assignSubgroupTeamLead': Channel<AssignSubgroupTeamLeadRequest, OrgPatchBatch>;
  'org:updateSubgroupMemberRole': Channel<UpdateSubgroupMemberRoleRequest, OrgPatchBatch>;
  'org:removeUserFromOrg': Channel<WorkspaceMemberRequest, OrgPatchBatch>;
  'org:removeUserFromSubgroup': Channel<SubgroupMemberRequest, OrgPatchBatch>;
  /** The newest `limit` entries; without it the whole feed. */
  'org:activityCache': Channel<{ orgId: string; limit?: number }, ActivityCacheView>;
  'org:activityMore': Channel<{ orgId: string }, void>;
  'org:activityRead': Channel<{ orgId: string; cursor: string }, void>;
  'org:listOrgChangeLog': Channel<OrgChangeLogRequest, OrgChangeLogPage>;
  'org:getOrgNotificationReadState': Channel<{ orgId: string }, OrgNotificationReadState>;
  'org:markOrgNotificationsRead': Channel<{ orgId: string; cursor: string }, OrgNotificationReadState>;
  'org:listLegacyChatRepairReports': Channel<
    { organizationId?: string | null } | void,
    LegacyChatRepairReport[]
  >;
  'org:dismissLegacyChatRepairReport': Channel<{ operationId: string }, boolean>;
  'membershipWorkflow:start': Channel<MembershipWorkflowInput, MembershipWorkflow>;
  'membershipWorkflow:list': Channel<void, MembershipWorkflow[]>;
  /** This, `retry` and `dismiss` carry the workflow's id. */
  'membershipWorkflow:get': Channel<string, MembershipWorkflow | null>;
  'membershipWorkflow:retry': Channel<string, MembershipWorkflow>;
  'membershipWorkflow:dismiss': Channel<string, void>;
  'org:saveOrganization': Channel<OrganizationSaveRequest, OrganizationSaveResult>;
  'org:chatWorkflow': Channel<ChatCommand, ChatCommandResult>;
  /** These two carry a subscription id of the page's choice. */
  'account:watchDeletionEligibility': Channel<string, void>;
  'account:unwatchDeletionEligibility': Channel<string, void>;
}

/**
 * The events differ in how much they tell. `td:bulkMembershipJobsChanged` names only the job, so a
 * listener must ask again through `td:bulkMembershipJobs:list` or `report` to see its state,
 * whereas `membershipWorkflow:changed` brings the whole workflow, in the type that `start` and
 * `retry` answer with. `account:deletionEligibility` is also a request in `OperationsInvokes`;
 * that keeps it out of `PushedChannel`, and `channelKinds` lists it as `ask`. If the request were
 * removed, that entry would have to become `event`. The other four are events only and must be
 * listed there as `event`.
 */
export interface OperationsEvents {
  'td:bulkMembershipJobsChanged': { jobId: string };
  'account:deletionEligibility': DeletionEligibilityEvent;
  'org:legacyChatRepairReport': LegacyChatRepairReport;
  'bulk:progress': BulkProgressEvent;
  'membershipWorkflow:changed': MembershipWorkflow;
}
