/*
 * Checks that the media section requests counts only once a private chat with the contact is
 * known, by first answering without chats and then announcing one.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { passTime, renderInPage, scriptBridge } from '../../foundation/testing';
import { sampleContact } from '../model/testing';
import { ContactMediaSection } from './ContactMediaSection';

const bridge = scriptBridge();

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('counts the media only once there is a private chat', async () => {
  bridge.answer('td:getChatSummaries', { items: [] });
  bridge.answer('entity:mediaCounts', {});
  renderInPage(<ContactMediaSection contact={sampleContact({ telegramUserId: '7' })} dimmed={false} />);
  // Time has to pass before the empty call list means anything, since a delayed request could
  // still follow.
  await passTime(5_000);
  expect(bridge.calls('entity:mediaCounts')).toEqual([]);

  bridge.answer('td:getChatSummaries', { items: [{ chatId: '7', chatType: 'chatTypePrivate' }] });
  bridge.emit('td:changed', { chatsChanged: ['7'] });
  await passTime(5_000);
  expect(bridge.calls('entity:mediaCounts')).not.toEqual([]);
});
