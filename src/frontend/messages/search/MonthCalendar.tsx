/*
 * Draws one month as a grid of day buttons and lets the user move through it by mouse or arrow
 * keys. The only state is the distance in months from the current month; the dates shown are
 * derived from it and the clock on each render. Picking a day hands it to the parent, while days
 * after today are disabled and out of reach of the keys.
 */
import { type KeyboardEvent, useState } from 'react';
import { flushSync } from 'react-dom';
import { formatDate, isSameDay } from '../../foundation/format';
import { ArrowLeft, ArrowRight } from '../../foundation/icons';
import { classNames, IconButton } from '../../foundation/ui';
import styles from './MonthCalendar.module.css';

/**
 * In the order of `getDay()`, so that an index is both a weekday number and a grid column less
 * one.
 */
const WEEKDAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];
/**
 * Far enough from midnight that a clock change of an hour can't move the result to another day.
 */
const NOON_HOUR = 12;

/** In days. */
const STEPS: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 };

const isWeekend = (weekday: number) => weekday === 0 || weekday === 6;

/**
 * A month calendar to pick today or a past day; `onSelect` is called with noon of that day. The arrow keys move from day
 * to day.
 */
export function MonthCalendar({ onSelect }: { onSelect: (date: Date) => void }) {
  const now = new Date();
  // Zero is the current month and negative values are past ones.
  const [monthsAhead, setMonthsAhead] = useState(0);
  // `Date` carries overflow over: in January 2026, an offset of -1 gives December 2025, and day -1
  // gives 30 December.
  const dateOf = (day: number, hour = 0) =>
    new Date(now.getFullYear(), now.getMonth() + monthsAhead, day, hour);
  const first = dateOf(1);
  // Day 0 of the next month is the last day of this one, which gives 28 for February 2026.
  const dayCount = new Date(first.getFullYear(), first.getMonth() + 1, 0).getDate();
  const days = Array.from({ length: dayCount }, (_, index) => dateOf(index + 1));

  function moveByKey(event: KeyboardEvent<HTMLElement>) {
    const step = STEPS[event.key];
    // Leaves before `preventDefault`, so that Tab, Enter and Space keep their usual effect.
    if (!step) return;
    event.preventDefault();
    // The day is read from the button's text, which must therefore stay a bare number.
    const [day, grid] = [event.currentTarget, event.currentTarget.parentElement!];
    const next = dateOf(Number(day.textContent) + step);
    // `next` is at midnight, so today passes at any hour and tomorrow does not.
    if (next > now) return;
    // Renders at once, because the target day may belong to a month whose buttons do not exist
    // yet.
    flushSync(() =>
      setMonthsAhead(12 * (next.getFullYear() - now.getFullYear()) + next.getMonth() - now.getMonth()),
    );
    // The weekday headings are spans, so the button at index 28 is the 29th.
    grid.querySelectorAll('button')[next.getDate() - 1]!.focus();
  }

  return (
    // biome-ignore lint/a11y: no control; it only keeps clicks from a handler outside that would close it.
    <div className={styles.container} onClick={(event) => event.stopPropagation()}>
      <div className={styles.header}>
        <IconButton size="sm" aria-label="Previous month" onClick={() => setMonthsAhead(monthsAhead - 1)}>
          <ArrowLeft />
        </IconButton>
        <span aria-live="polite">
          {formatDate(first, 'month', 'en-US')} {first.getFullYear()}
        </span>
        <IconButton size="sm" aria-label="Next month" onClick={() => setMonthsAhead(monthsAhead + 1)}>
          <ArrowRight />
        </IconButton>
      </div>
      <div className={styles.grid}>
        {WEEKDAYS.map((name, weekday) => (
          <span
            key={name}
            className={classNames(styles.weekday, isWeekend(weekday) && styles.weekend)}
            title={name}
          >
            {name[0]}
          </span>
        ))}
        {days.map((day) => (
          <button
            key={day.getDate()}
            type="button"
            className={classNames(styles.day, isWeekend(day.getDay()) && styles.weekend)}
            style={{ gridColumn: day.getDay() + 1 }}
            aria-current={isSameDay(day, now) ? 'date' : undefined}
            disabled={day > now}
            onKeyDown={moveByKey}
            onClick={() => onSelect(dateOf(day.getDate(), NOON_HOUR))}
          >
            {day.getDate()}
          </button>
        ))}
      </div>
    </div>
  );
}
