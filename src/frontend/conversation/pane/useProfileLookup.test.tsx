/*
 * Checks that the profile dialog is on the page as soon as the promise chain of the user lookup
 * has settled, without waiting for a later task.
 */
import { screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { deferred, renderInPage, scriptBridge } from '../../foundation/testing';
import { useProfileLookup } from './useProfileLookup';

const bridge = scriptBridge();

function Conversation() {
  const { openUserProfileById, dialog } = useProfileLookup();
  return (
    <>
      <button type="button" onClick={() => openUserProfileById(7)}>
        Ada
      </button>
      {dialog}
    </>
  );
}

it('shows a profile together with its answer, so that no letter comes between', async () => {
  const answer = deferred<{ rawJson: string }>();
  // Held back so that the answer arrives after the click, at a moment the test controls.
  bridge.answer('td:getUser', answer.promise);
  renderInPage(<Conversation />);
  screen.getByRole('button', { name: 'Ada' }).click();
  answer.resolve({ rawJson: JSON.stringify({ _: 'user', id: 7, first_name: 'Ada' }) });
  // Only promises are settled here: a key would be handled before the next task.
  for (let turn = 0; turn < 50; turn++) await null;
  // The query does not wait, unlike a find query, so a dialog rendered in a later task would fail
  // here.
  expect(screen.queryByRole('dialog', { name: 'User profile' })).not.toBeNull();
});
