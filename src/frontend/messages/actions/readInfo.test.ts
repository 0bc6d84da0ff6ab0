/*
 * Runs useMessageReadInfo against a scripted bridge and checks the outcome of each kind of answer:
 * a date, a reason, a refusal and a broken call.
 */
import { renderHook, waitFor } from '@testing-library/react';
import { expect, it } from 'vitest';
import { scriptBridge } from '../../foundation/testing';
import { useMessageReadInfo } from './readInfo';

const bridge = scriptBridge();
/**
 * A refusal is an ordinary answer with an error in it, unlike the rejected promise in the last
 * row, and the two lead to different texts.
 */
const refused = () => ({ error: 'MESSAGE_ID_INVALID' });

it.each([
  [false, () => ({ _: 'messageReadDateRead', read_date: 5 }), { readDate: 5, unavailableReason: null }],
  [false, () => ({ _: 'messageReadDateUnread' }), { readDate: null, unavailableReason: 'Not read yet' }],
  [false, refused, { unavailableReason: 'Read time unavailable' }],
  [
    true,
    () => ({ _: 'messageViewers', viewers: [] }),
    { unavailableReason: 'Nobody has seen this message yet' },
  ],
  [true, refused, { unavailableReason: 'Nobody has seen this message yet' }],
  [true, () => Promise.reject(new Error('gone')), { unavailableReason: 'Read info unavailable' }],
])('tells when a message was read, or why that is not known (%#)', async (canGetViewers, answer, info) => {
  bridge.answer('tdlib-invoke', answer as never);
  // Read dates are allowed in every row, so the rows with viewers also show that viewers take
  // precedence.
  const { result } = renderHook(() => useMessageReadInfo(1, 2, { canGetViewers, canGetReadDate: true }));
  expect(result.current.loading).toBe(true);
  await waitFor(() => expect(result.current).toMatchObject({ ...info, loading: false }));
});
