/*
 * Checks the one-line wording of a quoted content and the preview that shows a quoted message. The
 * table calls `contentWording` directly with partial contents. The second test renders
 * `ReplyPreview` first without a message and then with a photo, and changes the sender's name
 * through the scripted bridge.
 */
import { render, screen } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { expect, it, vi } from 'vitest';
import { type Sample, scriptBridge } from '../../foundation/testing';
import { contentWording } from '../../telegram/content';
import { ReplyPreview } from './ReplyPreview';

const bridge = scriptBridge();

// U+202E turns the letters after it around, so the second name would look like "invoice_exe.pdf"
// on screen; the expected text has lost that character.
it.each<[Sample<Td.MessageContent>, string]>([
  [{ _: 'messageDocument', caption: { text: '' }, document: { file_name: 'a.pdf' } }, 'a.pdf'],
  [
    { _: 'messageDocument', caption: { text: '' }, document: { file_name: 'invoice_\u202efdp.exe' } },
    'invoice_fdp.exe',
  ],
  [{ _: 'messageAudio', caption: { text: 'Listen' }, audio: { title: 'Song' } }, 'Listen'],
  [{ _: 'messageSticker', sticker: { emoji: '' } }, ' Sticker'],
  [{ _: 'messageAnimatedEmoji', emoji: '👍' }, '👍'],
  [{ _: 'messageVenue', venue: { title: 'Old Mill' } }, 'Old Mill'],
  [{ _: 'messageDice' }, 'Unsupported message type'],
])('words %j', (content, text) => {
  expect(contentWording(content as Td.MessageContent, 'reply')).toBe(text);
});

it("can't be clicked while it loads, reserves a photo's square, and follows the sender's name", async () => {
  const onJump = vi.fn();
  const { rerender } = render(<ReplyPreview replyMessage={null} onJumpToMessage={onJump} />);
  expect(screen.getByTestId('reply-message-preview').textContent).toBe('ReplyLoading reply...');
  expect(screen.queryByRole('button')).toBeNull();

  const photo = {
    sender_id: { _: 'messageSenderUser', user_id: 9 },
    content: { _: 'messagePhoto', photo: { sizes: [{ photo: { id: 1 } }] } },
  } as Td.message;
  bridge.answer('entity:user', { _: 'user', id: 9, first_name: 'Ann' });
  rerender(<ReplyPreview replyMessage={photo} onJumpToMessage={onJump} />);
  (await screen.findByText('Ann')).click();
  expect(onJump).toHaveBeenCalledWith(photo);
  screen.getByTestId('reply-thumbnail-slot');

  // The event carries just the id, so "Anna" can come only from this new answer, which must be in
  // place before the event goes out.
  bridge.answer('entity:user', { _: 'user', id: 9, first_name: 'Anna' });
  bridge.emit('td:changed', { usersChanged: ['9'] });
  await screen.findByText('Anna');
});
