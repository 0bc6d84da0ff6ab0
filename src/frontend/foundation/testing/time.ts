import { act } from '@testing-library/react';
import { vi } from 'vitest';

/** Advances the fake timers inside `act`. */
export const passTime = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms));
