/*
 * Plays through a role change that happens while the dialog is open. The first attempt is refused,
 * Refresh reads the stored admin role and brings up the warning, and only the second attempt
 * carries the consent to end that role.
 */
import { act, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { roleOverlayKey, useRoleOverlayStore } from '../../foundation/stores';
import { renderInPage, scriptBridge } from '../../foundation/testing';
import { enterWorkspace, press, WORKSPACE_ID } from '../../workspace-kit/testing';
import { TeamLeadDialog } from './TeamLeadDialog';

const bridge = scriptBridge();
const WARNING = 'This admin will become a member of the workspace.';

it('ends no administrator’s role that the user has not seen', async () => {
  enterWorkspace();
  bridge.answer('db:org:memberships:subgroupPairsForUsers', []);
  bridge.answer('db:org:memberships:teamLeadForUsers', []);
  bridge.answer('db:memberships:byUser', [
    { entityType: 'organization', entityId: WORKSPACE_ID, role: 'admin' },
  ] as never);
  bridge.answer('sync:setActiveOrg', { ok: true });
  bridge.fail('org:assignSubgroupTeamLead', 'The role has changed');
  const onClose = vi.fn();
  renderInPage(<TeamLeadDialog orgId={WORKSPACE_ID} contextKey="list" userId="7" onClose={onClose} />);
  await press(/^Crew/);
  // The overlay changes after the dialog has put its role into state, so the next request must
  // still expect member, the role the user was shown.
  act(() =>
    useRoleOverlayStore.getState().setOverlay(roleOverlayKey('organization', WORKSPACE_ID, '7'), 'admin'),
  );
  await press('Assign Team Lead');
  await screen.findByText('The role has changed');

  // The chosen subgroup stays selected through the refusal and the refresh, so the second attempt
  // needs no new choice.
  bridge.answer('org:assignSubgroupTeamLead', {} as never);
  await press('Refresh');
  await screen.findByText(WARNING);
  await press('Assign Team Lead');
  expect(bridge.calls('org:assignSubgroupTeamLead')).toMatchObject([
    { expectedWorkspaceRole: 'member', confirmAdminDemotion: false },
    { expectedWorkspaceRole: 'admin', confirmAdminDemotion: true },
  ]);
});
