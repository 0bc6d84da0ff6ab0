/*
 * Answers requests about the viewer, other users and contacts from the account's people and index.
 */
import { userFullInfo } from '../account/full-info';
import { notFound } from '../refusal';
import { digitsOf } from '../world-index';
import type { Handlers } from './handlers';

export const userRequests = {
  getMe: (_request, { account }) => account.people.viewer,

  getUser: ({ user_id }, device) => device.user(user_id),

  getUserFullInfo({ user_id = 0 }, device) {
    const { account } = device;
    device.user(user_id);
    const user_full_info = userFullInfo(account, user_id);
    // The update goes out before the answer, so listeners to updates learn the same details as the
    // caller.
    account.emit({ _: 'updateUserFullInfo', user_id, user_full_info });
    return user_full_info;
  },

  getContacts(_request, { account }) {
    const user_ids = [...account.people.contactIds];
    return { _: 'users', total_count: user_ids.length, user_ids };
  },

  searchUserByPhoneNumber({ phone_number = '' }, { account }) {
    // The number is reduced by digitsOf before the lookup, and one without a user is refused as
    // not found.
    const id = account.index.userIdByPhone(digitsOf(phone_number));
    if (id === undefined) throw notFound();
    return account.people.get(id);
  },
} satisfies Handlers;
