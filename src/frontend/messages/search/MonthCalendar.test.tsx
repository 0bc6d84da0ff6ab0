/*
 * Checks keyboard movement in the calendar against a fixed date: the step into an earlier month,
 * the stop at today and the noon date that is handed over.
 */
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it, vi } from 'vitest';
import { MonthCalendar } from './MonthCalendar';

it('reaches the days of earlier months by the arrow keys, and none after today', async () => {
  vi.setSystemTime(new Date(2026, 0, 6, 10));
  const onSelect = vi.fn();
  render(<MonthCalendar onSelect={onSelect} />);
  screen.getByRole('button', { name: '6' }).focus();
  const user = userEvent.setup();
  // Right from today is ignored, up goes from 6 January to 30 December, and left to the 29th.
  await user.keyboard('{ArrowRight}{ArrowUp}{ArrowLeft}{Enter}');
  expect(onSelect).toHaveBeenCalledWith(new Date(2025, 11, 29, 12));
  screen.getByText('December 2025');
  vi.useRealTimers();
});
