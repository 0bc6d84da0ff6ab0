/*
 * Checks the order in deleteGroup: when Telegram refuses to delete the chat, the error reaches the
 * caller and no request to delete history follows.
 */
import { expect, it } from 'vitest';
import { scriptBridge } from '../../../foundation/testing';
import { deleteGroup } from './leaving';

const bridge = scriptBridge();

it('leaves the history of a group alone when its deletion is refused', async () => {
  bridge.answerTelegram('deleteChat', { error: 'CHANNEL_TOO_LARGE' });
  await expect(deleteGroup(-100)).rejects.toThrow('CHANNEL_TOO_LARGE');
  expect(bridge.telegramCalls('deleteChatHistory')).toEqual([]);
});
