/*
 * Renders the whole dashboard page against a scripted bridge and drives it by setting the stores
 * directly. The tests cover the stretch before a workspace exists: loading, a refused creation, a
 * refresh and an invitation.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import type { WorkspaceInvitation } from '../../../shared/workspace-records';
import { useOrganizationsStore, useSelectedWorkspaceStore } from '../../foundation/stores';
import { renderInPage, scriptBridge } from '../../foundation/testing';
import { OrganizationDashboard } from './OrganizationDashboard';

const bridge = scriptBridge();

test('the starter waits for the recovery, and a name outlasts a failed creation and a refresh', async () => {
  // Makes the creation fail, so the form stays and its error can be checked.
  bridge.answer('org:saveOrganization', { ok: false, error: 'Too many workspaces' });
  useSelectedWorkspaceStore.setState({ recoveryState: 'loading' });
  renderInPage(<OrganizationDashboard />);
  expect(screen.getByRole('status').textContent).toBe('Loading your workspace…');
  act(() => useSelectedWorkspaceStore.setState({ recoveryState: 'idle' }));

  const field = screen.getByLabelText<HTMLInputElement>('Workspace Name');
  // One character over the limit, to show that the field is cut to 80.
  fireEvent.change(field, { target: { value: 'x'.repeat(81) } });
  fireEvent.click(screen.getByRole('button', { name: 'Create Workspace' }));
  expect((await screen.findByRole('alert')).textContent).toContain('Too many workspaces');
  expect(field.value).toHaveLength(80);

  // `loading` replaces the form with the message and `idle` mounts a new one, as a refresh does.
  for (const recoveryState of ['loading', 'idle'] as const)
    act(() => useSelectedWorkspaceStore.setState({ recoveryState }));
  // The field is looked up again because the earlier element left the page with the old form.
  const shownAgain = screen.getByLabelText<HTMLInputElement>('Workspace Name');
  expect([shownAgain.value.length, document.activeElement]).toEqual([80, shownAgain]);
});

test('the starter tells somebody who is invited where to accept, not to create a workspace', () => {
  useSelectedWorkspaceStore.setState({ recoveryState: 'idle' });
  renderInPage(<OrganizationDashboard />);
  // `getByText` throws when nothing matches, so this line is an assertion. It proves that the text
  // was there before the invitation, which gives its absence below a meaning.
  screen.getByText(/^Please create a workspace/);

  const organization = { id: 'harbour', name: 'Harbour' };
  // The cast allows an invitation with only the `organization` that the starter reads.
  act(() =>
    useOrganizationsStore.setState({ workspaceInvitations: [{ organization } as WorkspaceInvitation] }),
  );
  expect(screen.getByRole('status').textContent).toMatch(/^You are invited to Harbour\..*“Invitations”/);
  expect(screen.queryByText(/create a (new )?workspace/)).toBeNull();
});
