/*
 * Opens the sections of the settings one after another, with a picture of each and of each listed
 * row's dialog, then returns to two sections for states that take more steps. The table drives the
 * first part: its keys and rows serve both to find buttons and, through `slug`, to name pictures.
 */
import type { Tour } from './tour';

/** Each section by its entry, with the rows that open a dialog. */
const SECTIONS = {
  Profile: ['Personal channel', 'Your name color', 'Birthday'],
  'Zulvo Account': [],
  General: [],
  'Notifications and Sounds': ['Notification Tone'],
  'Privacy and Security': [
    'Blocked Users',
    'Auto-Delete Messages',
    'Last Seen',
    'Find Me by Phone',
    'If Away For',
    'Logged In with Telegram',
  ],
  'Data and Storage': ['Photos', 'Videos'],
  'Active Sessions': ['Terminate all other sessions', 'Fairphone', 'If Inactive For'],
  Appearance: [],
  'Chat Folders': ['Create Folder', 'Friends'],
};

const slug = (text: string) => text.toLowerCase().replaceAll(' ', '-');
/**
 * Matching the start is enough: 'Privacy' opens 'Privacy and Security', and a row may show its
 * current value after the label.
 */
const startingWith = (text: string) => ({ name: new RegExp(`^${text}`) });

export const tour: Tour = {
  world: { workspaceSizes: [40], chats: 60 },
  async walk({ page, show }) {
    const entries = page.getByRole('navigation', { name: 'Settings sections' });
    const open = (section: string) => entries.getByRole('button', startingWith(section)).click();
    const press = (label: string) => page.getByRole('button', startingWith(label)).click();

    await press('Settings');
    for (const [section, rows] of Object.entries(SECTIONS)) {
      await open(section);
      await show(slug(section));
      for (const row of rows) await show(slug(row), () => press(row));
    }

    await open('Profile');
    // Twice 52 characters makes 104, more than the 70 that Telegram allows without Premium.
    await page.getByLabel('Bio').fill('Longer than an account without Premium may have it. '.repeat(2));
    await show('premium-limit');
    await press('Got it');

    await open('Privacy');
    await press('Logged In with Telegram');
    await show('disconnect-all', () => press('Disconnect All'));
    await page.keyboard.press('Escape');
    await press('Messages');
    await page.getByText('Charge for Messages').click();
    await show('messages');
    await show('exceptions', () => press('Always Allow'));
  },
};
