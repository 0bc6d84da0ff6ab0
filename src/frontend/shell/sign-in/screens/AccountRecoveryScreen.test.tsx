/*
 * Checks with a fake clock that the recovery screen calls `onIdleRetry` every 30 seconds without
 * any `online` event, and that unmounting stops it.
 */
import { render } from '@testing-library/react';
import { expect, it, onTestFinished, vi } from 'vitest';
import { passTime } from '../../../foundation/testing';
import { AccountRecoveryScreen } from './AccountRecoveryScreen';

it('tries again by itself while it is shown, also when the network was there all along', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const onIdleRetry = vi.fn();
  const { unmount } = render(<AccountRecoveryScreen onRetry={() => {}} onIdleRetry={onIdleRetry} />);
  await passTime(60_000);
  // 60,000 ms hold two 30,000 ms intervals.
  expect(onIdleRetry).toHaveBeenCalledTimes(2);
  unmount();
  await passTime(60_000);
  expect(onIdleRetry).toHaveBeenCalledTimes(2);
});
