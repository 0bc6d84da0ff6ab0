/*
 * Renders the badge while the bridge has no custom emoji to give, and checks both the star and the
 * emoji ids asked for.
 */
import { render, screen } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { expect, it } from 'vitest';
import { scriptBridge } from '../../foundation/testing';
import { PremiumBadge } from './PremiumBadge';

const bridge = scriptBridge();
const gift = { type: { _: 'emojiStatusTypeUpgradedGift', model_custom_emoji_id: '77' } } as Td.emojiStatus;

// A user without Premium still has the status emoji requested, but gets no star in its place.
it.each([
  [{ is_premium: true }, true, []],
  [{ is_premium: true, emoji_status: gift }, true, ['77']],
  [{ is_premium: false, emoji_status: gift }, false, ['77']],
  [null, false, []],
])('shows the star for %j while no emoji can be shown: %s', (user, hasStar, askedEmoji) => {
  render(<PremiumBadge user={user} />);
  expect(screen.queryByRole('img', { name: 'Telegram Premium' }) !== null).toBe(hasStar);
  expect(bridge.calls('entity:customEmoji')).toEqual(askedEmoji);
});
