/*
 * Checks two behaviours of the whole settings screen: which section is shown after a navigation, a
 * click and a remount, and that a preference change is taken back on screen when storing it fails.
 */
import { act, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it, vi } from 'vitest';
import { always, navigate, settingsPath } from '../../foundation/routes';
import { renderInPage, scriptBridge } from '../../foundation/testing';
import { SettingsScreen } from './SettingsScreen';

// Keeps the badge out of these tests, along with the loading that the real hook starts.
vi.mock('../recovery-badge', () => ({ useRecoveryEmailSettingsBadge: () => false }));

const bridge = scriptBridge();
/**
 * The pane's title is the level 2 heading, so this does not match the entry of the same name in
 * the list.
 */
const shows = (name: string) => screen.findByRole('heading', { level: 2, name });

it('opens the section that a navigation names, and keeps a choice until the next one', async () => {
  location.hash = settingsPath('sessions');
  const { unmount } = renderInPage(<SettingsScreen />);
  await shows('Active Sessions');
  await userEvent.click(screen.getByRole('button', { name: 'Appearance' }));
  unmount();
  renderInPage(<SettingsScreen />);
  await shows('Appearance');

  // A new navigation ends the earlier choice, and an unknown name falls back to the first section.
  act(() => navigate('/settings?section=unknown', always));
  await shows('Profile');
});

it('shows the stored notification preferences again when a change could not be stored', async () => {
  bridge.answer('notifications:getPreferences', { tone: 'bell' });
  bridge.fail('notifications:setPreferences', 'The disk is full');
  location.hash = settingsPath('notifications');
  renderInPage(<SettingsScreen />);
  await screen.findByText('Bell');
  await userEvent.click(screen.getByRole('switch', { name: 'Message Preview' }));
  expect(bridge.calls('notifications:setPreferences')).toEqual([{ showPreview: false }]);
  // Waits for the switch to return to on after the failed write.
  await screen.findByRole('switch', { name: 'Message Preview', checked: true });
});
