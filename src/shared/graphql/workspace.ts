/*
 * Generates the workspace mutations from their names alone, while the module loads. A name fixes
 * the operation, its input type and its root field, and the selection is the same for each. The
 * keys of `workspaceMutations` must equal the root fields, which the tests check.
 */
import { completeDocument, fieldOf } from './document';
import { workspaceFragments } from './fragments';

/** A mutation that takes one `input` and returns the changes that it made, as an `OrgPatchBatch`. */
function workspaceMutation(operation: string): string {
  // `CreateSubgroup` gives `mutation CreateSubgroup($input: CreateSubgroupInput!)` with the root
  // field `createSubgroup`. The `$input` stays literal, because a template replaces only a dollar
  // sign that a brace follows.
  return completeDocument(
    `mutation ${operation}($input: ${operation}Input!) {
  ${fieldOf(operation)}(input: $input) {
    ...OrgPatchBatchFields
  }
}`,
    workspaceFragments,
  );
}

/** The mutations by the root field that holds their result. */
export const workspaceMutations = {
  createOrganization: workspaceMutation('CreateOrganization'),
  updateOrganization: workspaceMutation('UpdateOrganization'),
  deleteOrganization: workspaceMutation('DeleteOrganization'),
  createSubgroup: workspaceMutation('CreateSubgroup'),
  updateSubgroup: workspaceMutation('UpdateSubgroup'),
  deleteSubgroup: workspaceMutation('DeleteSubgroup'),
  onboardChats: workspaceMutation('OnboardChats'),
  offboardChat: workspaceMutation('OffboardChat'),
  updateChatType: workspaceMutation('UpdateChatType'),
  addChatToSubgroup: workspaceMutation('AddChatToSubgroup'),
  removeChatFromSubgroup: workspaceMutation('RemoveChatFromSubgroup'),
  updateOrgMemberRole: workspaceMutation('UpdateOrgMemberRole'),
  updateSubgroupMemberRole: workspaceMutation('UpdateSubgroupMemberRole'),
  removeUserFromOrg: workspaceMutation('RemoveUserFromOrg'),
  removeUserFromSubgroup: workspaceMutation('RemoveUserFromSubgroup'),
  assignSubgroupTeamLead: workspaceMutation('AssignSubgroupTeamLead'),
} as const;
