import { act } from '@testing-library/react';
import { vi } from 'vitest';

/** Turns the faked timers on, and lets React draw what follows from that. */
export const passTime = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms));
