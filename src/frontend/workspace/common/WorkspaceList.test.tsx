/*
 * Checks which message `WorkspaceList` shows for each combination of workspace state and list
 * state, with the snapshot store patched directly.
 */
import { screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { useWorkspaceSnapshotStore } from '../../foundation/stores';
import { renderInPage, scriptBridge } from '../../foundation/testing';
import { enterWorkspace, WORKSPACE_ID } from '../../workspace-kit/testing';
import { WorkspaceList } from './WorkspaceList';

scriptBridge();

const known = { membershipProjectionReady: true, membershipProjectionFailed: false };
const loading = { ...known, membershipProjectionReady: false };
const failed = { ...loading, membershipProjectionFailed: true };
/**
 * Every text that can appear in these cases. The test filters this list by what is on screen, so
 * an unexpected extra message fails it as well; the expected texts must therefore follow this
 * order.
 */
const texts = [
  'Loading chats…',
  'Could not load this workspace',
  'Could not load the chats',
  'No chats',
  'A chat',
];

it.each([
  ['the workspace loads', loading, { isEmpty: true }, ['Loading chats…']],
  ['the workspace could not be loaded', failed, { isEmpty: true }, ['Could not load this workspace']],
  ['only a part could be loaded', failed, { isEmpty: false }, ['Could not load this workspace', 'A chat']],
  ['the list is read', known, { isEmpty: true, loading: true }, ['Loading chats…']],
  ['the read has failed', known, { isEmpty: true, error: new Error() }, ['Could not load the chats']],
  ['there is certainly none', known, { isEmpty: true }, ['No chats']],
  ['all is known', known, { isEmpty: false }, ['A chat']],
])('when %s, the list says just that', (_case, state, props, expected) => {
  enterWorkspace();
  // Patches only an existing snapshot, so `enterWorkspace` has to run first.
  useWorkspaceSnapshotStore.setState(({ snapshot }) => ({ snapshot: snapshot && { ...snapshot, ...state } }));
  renderInPage(
    <WorkspaceList orgId={WORKSPACE_ID} noun="chats" none={{ title: 'No chats' }} {...props}>
      A chat
    </WorkspaceList>,
  );
  expect(texts.filter((text) => screen.queryByText(text))).toEqual(expected);
});
