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

beforeEach(() => {
  const user = { id: 7, first_name: 'Ann', last_name: 'Lee', accent_color_id: 0, is_premium: true };
  useUserStore.getState().setUser(user as Td.user);
});

describe('the names', () => {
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

  it.each([
    ['is emptied', '{Backspace>3/}', 0],
    ['is refused', 'ie', 1],
  ])('go back when the first %s', async (_, keys, requests) => {
    renderInPage(<ProfileSettings />);
    await userEvent.type(field('First name'), `${keys}{Enter}`);
    await waitFor(() => expect(field('First name').value).toBe('Ann'));
    expect(bridge.telegramCalls('setName')).toHaveLength(requests);
  });
});

it.each([
  ['Last name', 'setName', { first_name: 'Ann', last_name: 'Lees' }],
  ['Bio', 'setBio', { bio: 's' }],
] as const)('saves the %s that is being typed when the screen goes', async (label, method, request) => {
  const { unmount } = renderInPage(<ProfileSettings />);
  bridge.emitUpdate({ _: 'updateUserFullInfo', user_id: 7, user_full_info: {} });
  await userEvent.type(field(label), 's');
  unmount();
  await waitFor(() => expect(bridge.telegramCalls(method)).toEqual([request]));
});

it('lets no answer overwrite a bio that is being typed', async () => {
  const tell = (text: string) =>
    bridge.emitUpdate({ _: 'updateUserFullInfo', user_id: 7, user_full_info: { bio: { text } } });
  renderInPage(<ProfileSettings />);
  expect(field('Bio').disabled).toBe(true);
  tell('Gardener');
  await userEvent.type(field('Bio'), ' and cook');
  tell('Baker');
  expect(field('Bio').value).toBe('Gardener and cook');
  await userEvent.tab();
  expect(bridge.telegramCalls('setBio')).toEqual([{ bio: 'Gardener and cook' }]);
});

it('takes a refused name colour back', async () => {
  renderInPage(<ProfileSettings />);
  await userEvent.click(screen.getByText('Your name color'));
  await userEvent.click(screen.getByRole('button', { name: 'Name color 3' }));
  await screen.findByText('Failed to save. Try again.');
  expect(screen.getByRole('button', { pressed: true }).ariaLabel).toBe('Name color 0');
});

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
