/*
 * Exercises the profile section through its rendered fields, against a scripted bridge that
 * records the requests and plays Telegram's answers and updates. Most cases concern timing: an
 * answer, an update or an unmount that arrives while text is being typed or saved. Deferred
 * answers hold a request open so that a test can act in between. The bio field is disabled until
 * an `updateUserFullInfo` has arrived, so tests that type into it emit one first.
 */
import { screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import type * as Td from 'tdlib-types';
import { beforeEach, describe, expect, it } from 'vitest';
import { useUserStore } from '../../../foundation/stores';
import { deferred, renderInPage, scriptBridge } from '../../../foundation/testing';
import { BirthdayDialog } from './BirthdayDialog';
import { ProfileSettings } from './ProfileSettings';

const bridge = scriptBridge();
const field = (label: string) => screen.getByLabelText<HTMLInputElement>(label);

// The tests change this user through the store, so each one starts from a new object. The id 7 has
// to match the one in the emitted updates.
beforeEach(() => {
  const user = { id: 7, first_name: 'Ann', last_name: 'Lee', accent_color_id: 0, is_premium: true };
  useUserStore.getState().setUser(user as Td.user);
});

describe('the names', () => {
  // Moving to the last name blurs the first name and sends its save, which then waits for
  // `answer`. The typed "Ann  Marie " is tidied to "Ann Marie". The first request still carries
  // "Lee", as the new last name has not been saved at that point, and the second carries both new
  // names.
  it('keep a last name that is typed while the first is being saved', async () => {
    const answer = deferred<Td.ok>();
    bridge.answerTelegram('setName', answer.promise);
    renderInPage(<ProfileSettings />);
    await userEvent.type(field('First name'), '  Marie ');
    await userEvent.type(field('Last name'), '-Park');
    answer.resolve({ _: 'ok' });
    await waitFor(() => expect(field('First name').value).toBe('Ann Marie'));
    expect(field('Last name').value).toBe('Lee-Park');

    await userEvent.keyboard('{Enter}');
    await waitFor(() => expect(useUserStore.getState().user?.last_name).toBe('Lee-Park'));
    expect(bridge.telegramCalls('setName')).toEqual([
      { first_name: 'Ann Marie', last_name: 'Lee' },
      { first_name: 'Ann Marie', last_name: 'Lee-Park' },
    ]);
  });

  // Three backspaces delete "Ann". `saveName` returns without a request for an empty first name,
  // the draft is settled, and the field shows the stored name again.
  it('go back when the first is emptied', async () => {
    renderInPage(<ProfileSettings />);
    await userEvent.type(field('First name'), '{Backspace>3/}{Enter}');
    await waitFor(() => expect(field('First name').value).toBe('Ann'));
    expect(bridge.telegramCalls('setName')).toEqual([]);
  });

  // The scripted answer changes the store before it returns, like an update that overtakes the
  // response. `saveName` then finds a different user object in the store and leaves "Le" there
  // instead of writing "Leee" over it.
  it('stay as Telegram has cut them', async () => {
    bridge.answerTelegram('setName', () => {
      useUserStore.setState(({ user }) => ({ user: { ...user!, last_name: 'Le' } }));
      return { _: 'ok' };
    });
    renderInPage(<ProfileSettings />);
    await userEvent.type(field('Last name'), 'e{Enter}');
    await waitFor(() => expect(field('Last name').value).toBe('Le'));
  });
});

/**
 * Plays a full info update with the given bio for the user of these tests.
 */
const tellBio = (text: string) =>
  bridge.emitUpdate({ _: 'updateUserFullInfo', user_id: 7, user_full_info: { bio: { text } } });

it.each([
  ['First name', 'setName'],
  ['Bio', 'setBio'],
] as const)(
  'keeps a refused %s with a word about it, also when the section is left at once',
  async (label, method) => {
    // The field still has focus at `unmount`, so the cleanup in `useSavedField` starts the save,
    // and the refusal arrives with no section on screen. The second render has to find the refused
    // text and its error again. Typing on clears the error, and leaving the field sends the second
    // request.
    const answer = deferred<{ error: string }>();
    bridge.answerTelegram(method, answer.promise);
    const { unmount } = renderInPage(<ProfileSettings />);
    tellBio('Ann');
    await userEvent.type(field(label), 'ie');
    unmount();
    answer.resolve({ error: 'Too Many Requests: retry after 5' });

    renderInPage(<ProfileSettings />);
    tellBio('Ann');
    await screen.findByText('Failed to save. Try again.');
    expect(field(label).value).toBe('Annie');
    bridge.answerTelegram(method, { _: 'ok' });
    await userEvent.type(field(label), 's');
    expect(screen.queryByText('Failed to save. Try again.')).toBeNull();
    await userEvent.tab();
    await waitFor(() => expect(bridge.telegramCalls(method)).toHaveLength(2));
    expect(field(label).value).toBe('Annies');
  },
);

// 139 letters and one balloon fill the limit, so the counter shows 0 and a second balloon is
// refused. Backspace at position 5 then frees one place: the line break is refused, "b" takes the
// place and "c" no longer fits. What remains is 4 + 1 + 134 letters and the balloon, 140
// characters again.
it('counts a bio in whole characters', async () => {
  renderInPage(<ProfileSettings />);
  tellBio('a'.repeat(139));
  await userEvent.type(field('Bio'), '🎈');
  screen.getByText('0');
  await userEvent.type(field('Bio'), '🎈');
  expect(field('Bio').value).toBe(`${'a'.repeat(139)}🎈`);
  await userEvent.type(field('Bio'), '{Backspace}{Enter}bc', {
    initialSelectionStart: 5,
    initialSelectionEnd: 5,
  });
  expect(field('Bio').value).toBe(`aaaab${'a'.repeat(134)}🎈`);
});

// The upload runs as a workflow and not as a single Telegram method, so its result is scripted
// with `answer`, and the error text in that result has to reach the user.
it('says why a photo was not taken', async () => {
  bridge.answer('telegram:workflow', { completed: [], error: 'Image must be 5 MiB or smaller.' });
  const { container } = renderInPage(<ProfileSettings />);
  await userEvent.upload(
    container.querySelector('input[type=file]')!,
    new File(['x'], 'me.png', { type: 'image/png' }),
  );
  await screen.findByText('Failed to upload photo. Image must be 5 MiB or smaller.');
});

it.each([
  ['Last name', 'setName', { first_name: 'Ann', last_name: 'Lees' }],
  ['Bio', 'setBio', { bio: 's' }],
] as const)('saves the %s that is being typed when the screen goes', async (label, method, request) => {
  const { unmount } = renderInPage(<ProfileSettings />);
  // A full info without a bio counts as an empty one. It enables the field, and the typed "s"
  // becomes the whole bio in the expected request.
  bridge.emitUpdate({ _: 'updateUserFullInfo', user_id: 7, user_full_info: {} });
  await userEvent.type(field(label), 's');
  unmount();
  await waitFor(() => expect(bridge.telegramCalls(method)).toEqual([request]));
});

// "Baker" arrives while the field holds unsaved text. The draft wins over the new stored value,
// and leaving the field sends the draft.
it('lets no answer overwrite a bio that is being typed', async () => {
  renderInPage(<ProfileSettings />);
  expect(field('Bio').disabled).toBe(true);
  tellBio('Gardener');
  await userEvent.type(field('Bio'), ' and cook');
  tellBio('Baker');
  expect(field('Bio').value).toBe('Gardener and cook');
  await userEvent.tab();
  expect(bridge.telegramCalls('setBio')).toEqual([{ bio: 'Gardener and cook' }]);
});

it('takes a refused name colour back', async () => {
  renderInPage(<ProfileSettings />);
  await userEvent.click(screen.getByText('Your name color'));
  await userEvent.click(screen.getByRole('button', { name: 'Name color 3' }));
  await screen.findByText('Failed to save. Try again.');
  // `saveNameColor` has marked color 3 at once; after the failure it restores the id 0 of the user
  // it was given, so swatch 0 is the pressed one again.
  expect(screen.getByRole('button', { pressed: true }).ariaLabel).toBe('Name color 0');
});

// "F" moves the month from January to February, which has no day 31. In 2023, not a leap year, the
// day becomes 28; with 0, which stands for no year, 29 is allowed.
it.each([
  [0, 29],
  [2023, 28],
])('clamps a birthday to the February of the year %i', async (year, day) => {
  const initial = { _: 'birthdate', day: 31, month: 1, year } as const;
  renderInPage(<BirthdayDialog initial={initial} onSaved={() => {}} onClose={() => {}} />);
  screen.getByLabelText('Month').focus();
  await userEvent.keyboard('F');
  await userEvent.click(screen.getByRole('button', { name: 'Save' }));
  expect(bridge.telegramCalls('setBirthdate')).toEqual([{ birthdate: { ...initial, month: 2, day } }]);
});
