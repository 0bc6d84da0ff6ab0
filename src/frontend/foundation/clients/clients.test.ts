/*
 * Runs the chat client against a scripted bridge, which supplies the main process's answers and
 * records the requests, so both directions can be checked.
 */
import { expect, it } from 'vitest';
import type { BulkMembershipRequest } from '../../../shared/bulk-membership';
import { scriptBridge } from '../testing';
import { chatProjectionClient } from '.';

const bridge = scriptBridge();

it('reads many users in slices that the main process accepts', async () => {
  bridge.answer('td:getUsers', ({ userIds }) => userIds.map((id) => ({ userId: String(id) })));
  const userIds = Array.from({ length: 1300 }, (_, id) => String(id));
  const users = await chatProjectionClient.getUsers({ userIds });
  expect(users.map(({ userId }) => userId)).toEqual(userIds);
  // 1300 ids at 600 a read leave 100 for the third call; answers are joined in slice order, which
  // keeps the ids in sequence.
  expect(bridge.calls('td:getUsers').map((call) => call.userIds.length)).toEqual([600, 600, 100]);
});

it('fails when an addition of members was refused', async () => {
  bridge.answer('td:bulkAddUsersToChats', { error: 'Telegram is not ready' });
  await expect(chatProjectionClient.bulkAddUsersToChats({} as BulkMembershipRequest)).rejects.toThrow(
    'not ready',
  );
});
