import type { Tour } from './tour';

/** Each section by its entry, with the rows that open a dialog. */
const SECTIONS = {
  Profile: ['Personal channel', 'Your name color', 'Birthday'],
  'Zulvo Account': [],
  General: [],
  'Notifications and Sounds': ['Notification Tone'],
  'Privacy and Security': ['Blocked Users', 'Auto-Delete Messages', 'Last Seen', 'Logged In with Telegram'],
  'Data and Storage': ['Videos'],
  'Active Sessions': ['Terminate all other sessions'],
  Appearance: [],
  'Chat Folders': ['Create Folder'],
};

const slug = (text: string) => text.toLowerCase().replaceAll(' ', '-');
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

    await open('Privacy');
    await press('Messages');
    await page.getByText('Charge for Messages').click();
    await show('messages');
    await show('exceptions', () => press('Always Allow'));
  },
};
