/*
 * Covers the avatars from their pure rules, such as initials, colours and file addresses, through
 * the sender caches to the rendered components. Lookups go to two mocks, which by default know
 * every id: any user is Ann Lee and any chat is " Sales ". The caches outlive a component, so they
 * are emptied after each test.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { collectHealthCounters } from '../observability/healthCounters';
import {
  Avatar,
  AvatarStack,
  AvatarTelegram,
  avatarColors,
  avatarInitials,
  avatarPalette,
  avatarText,
  cachedSenderName,
  clearSenderCaches,
  fetchSenderChat,
  fetchSenderUser,
  resolveSenderName,
  TelegramFileContext,
  toLocalFileUrl,
} from '.';

const ann = { id: 5, first_name: 'Ann', last_name: 'Lee' };

const lookup = { getUser: vi.fn(), getChat: vi.fn() };

beforeEach(() => {
  vi.stubGlobal('zulvo', { chats: { lookup } });
  // The reset also drops the rejections and delayed answers that an earlier test has set up.
  lookup.getUser.mockReset().mockImplementation(async ({ userId }) => ({ ...ann, id: userId }));
  lookup.getChat.mockReset().mockImplementation(async ({ chatId }) => ({ id: chatId, title: ' Sales ' }));
});
afterEach(() => {
  cleanup();
  clearSenderCaches();
});

// Only the first and last usable words count: "maria" is dropped, and "#1" is skipped for its
// symbol, which leaves the F of "fan".
it.each([
  ['anna maria smith', 'AS'],
  ['Sales', 'S'],
  ['🔥 Sales Team', 'ST'],
  ['#1 fan', 'F'],
  ['élodie durand', 'ÉD'],
  ['王 小明', '王小'],
  ['#general', ''],
  ['  ', ''],
  [undefined, ''],
])('takes from %j the initials %j', (name, initials) => {
  expect(avatarInitials(name)).toBe(initials);
});

// The family is several code points joined into one visible character, so it must not be cut. The
// symbol in front of "Sales Team" is ignored, because that name has initials.
it.each([
  [' 👩‍👩‍👧 🌵', '👩‍👩‍👧'],
  ['🔥 Sales Team', 'ST'],
  ['', ''],
])('shows %j as %j', (name, text) => {
  expect(avatarText(name)).toBe(text);
});

// The palette has 7 entries. Accent colour 9 is out of range, so the id decides: 123 % 7 = 4. The
// text "abc" hashes to 193485963, and that % 7 = 6, whether it comes as id or as name.
it.each([
  [{ accentColorId: 3, id: 1 }, 3],
  [{ accentColorId: 9, id: -123 }, 4],
  [{ id: 'abc' }, 6],
  [{ id: '', name: 'abc' }, 6],
  [{ name: '' }, 0],
])('colours %j by palette entry %i', (identity, index) => {
  expect(avatarColors(identity)).toBe(avatarPalette[index]);
});

// A file address is decoded before it is encoded again, so "%20" does not turn into "%2520". A
// lone "%" that cannot be decoded is kept as a character and becomes "%25".
it.each([
  ['file:///C:/Users/a%20b/x.png', 'local-file://file?path=C%3A%2FUsers%2Fa%20b%2Fx.png'],
  ['file:///tmp/no%20%231%3F.png', 'local-file://file?path=%2Ftmp%2Fno%20%231%3F.png'],
  ['file:///tmp/100%.png', 'local-file://file?path=%2Ftmp%2F100%25.png'],
  ['C:\\x.png', 'local-file://file?path=C%3A%5Cx.png'],
  ['/tmp/x.png', 'local-file://file?path=%2Ftmp%2Fx.png'],
  ['https://h.example/x.png', 'https://h.example/x.png'],
  ['local-file://file?path=x', 'local-file://file?path=x'],
  ['', null],
])('loads %j from %j', (source, url) => {
  expect(toLocalFileUrl(source)).toBe(url);
});

describe('senders', () => {
  it('asks only for ids that can exist, and remembers the answer', async () => {
    // User ids must be positive integers that a number holds exactly, which 2 ** 53 exceeds. Chat
    // ids may be negative, as the one below.
    for (const id of [0, -5, 1.5, 2 ** 53]) expect(await fetchSenderUser(id)).toBeNull();
    expect(lookup.getUser).not.toHaveBeenCalled();

    const sender = { _: 'messageSenderChat', chat_id: -7 } as const;
    expect(cachedSenderName(sender)).toBeUndefined();
    expect(await resolveSenderName(sender)).toBe('Sales');
    expect(cachedSenderName(sender)).toBe('Sales');
    // The refused user ids have left nothing in the user cache.
    expect(collectHealthCounters()).toEqual({ sender_user_cache: 0, sender_chat_cache: 1 });
  });

  it('names what cannot be found', async () => {
    lookup.getUser.mockRejectedValue(new Error('gone'));
    lookup.getChat.mockRejectedValue(new Error('gone'));
    expect(await resolveSenderName({ _: 'messageSenderUser', user_id: 5 })).toBe('Unknown sender');
    expect(await resolveSenderName({ _: 'messageSenderChat', chat_id: 5 })).toBe('Chat');
  });

  it('keeps an answer for the previous account out of the cleared caches', async () => {
    const answers = [fetchSenderUser(5), fetchSenderChat(5)];
    // Both requests are still under way here. Their answers arrive after the clearing, so they are
    // given out as null and are not stored.
    clearSenderCaches();
    expect(await Promise.all(answers)).toEqual([null, null]);
    expect(cachedSenderName({ _: 'messageSenderUser', user_id: 5 })).toBeUndefined();
  });
});

it('falls back to initials for good when an image fails', () => {
  const { rerender } = render(<Avatar src="a.png" alt="Ann" fallback="Ann Lee" />);
  fireEvent.error(screen.getByRole('img', { name: 'Ann' }));
  expect(screen.getByText('AL')).toBeTruthy();
  // Avatar never resets its failure, so even a new address shows the initials. AvatarTelegram
  // differs, as tested below.
  rerender(<Avatar src="b.png" fallback="Ann Lee" />);
  expect(screen.getByText('AL')).toBeTruthy();
  rerender(<Avatar />);
  expect(screen.getByText('?')).toBeTruthy();
});

describe('the avatar of a Telegram user or chat', () => {
  it('shows the photo once its file is complete, and tries again after a failure only with another', async () => {
    // Read anew at each render through the context's function; null means that there is no address
    // to load yet.
    let url: string | null = null;
    const withPhoto = (fileId: number) => ({ ...ann, profile_photo: { small: { id: fileId } } });
    const show = (fileId: number) => (
      // A new function each time, so that the memoised avatar re-renders.
      <TelegramFileContext value={() => ({ url })}>
        <AvatarTelegram user={withPhoto(fileId)} />
      </TelegramFileContext>
    );
    const { rerender } = render(show(1));
    expect(screen.getByText('AL')).toBeTruthy();

    url = 'local-file://file?path=a';
    rerender(show(1));
    fireEvent.error(screen.getByRole('img', { name: 'Ann Lee' }));
    rerender(show(1));
    expect(screen.getByText('AL')).toBeTruthy();
    // The failure was remembered for user 5, file 1 and this address. File 2 makes a different
    // key, so the image is tried again although the address is the same.
    rerender(show(2));
    expect(screen.getByRole('img', { name: 'Ann Lee' })).toBeTruthy();
  });

  it('never shows the sender of a previous id', async () => {
    let answerFirst = (_user: object) => {};
    lookup.getUser.mockImplementation(({ userId }) =>
      userId === 1
        ? new Promise((resolve) => {
            // Keeps the first request open, so that it can be answered after the id has changed.
            answerFirst = resolve;
          })
        : Promise.resolve({ id: userId, first_name: 'Bob' }),
    );
    const { container, rerender } = render(<AvatarTelegram user_id={1} />);
    rerender(<AvatarTelegram user_id={2} />);
    // Neither user is known yet and no name was given, so the tile is empty.
    expect(container.textContent).toBe('');
    // Ann's answer belongs to id 1 and comes too late; Bob, the user of id 2, must be shown.
    await act(async () => answerFirst(ann));
    expect(container.textContent).toBe('B');

    rerender(<AvatarTelegram user_id={1} />); // cached by now, and shown before it is fetched again
    expect(container.textContent).toBe('AL');
  });
});

it('stacks each user once and counts those that are hidden', async () => {
  // 5 and "5" are the same user, which leaves two avatars. Both read "AL", since the mock gives
  // every id the same name.
  const { container, rerender } = render(<AvatarStack userIds={[5, '5', 7]} aria-label="Seen by 2" />);
  await act(async () => {});
  expect(screen.getByRole('img', { name: 'Seen by 2' }).textContent).toBe('ALAL');
  // The default size is 22, and 22 * 0.27 = 5.94 is rounded to 6.
  expect(
    container.querySelector<HTMLElement>('[role=img]')!.style.getPropertyValue('--avatar-stack-overlap'),
  ).toBe('-6px');
  // At most 4 avatars are shown by default, so 6 users leave a count of 2.
  rerender(<AvatarStack userIds={[1, 2, 3, 4, 5, 6]} />);
  await act(async () => {});
  expect(container.textContent).toBe('ALALALAL+2');
  rerender(<AvatarStack userIds={[]} />);
  expect(container.childElementCount).toBe(0);
});
