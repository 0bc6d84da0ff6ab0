/*
 * Checks when a scroll position counts as kept at the end of its list, using plain numbers instead
 * of an element. The tests replay what a list would report: broughtTo after it has scrolled
 * itself, scrolled for a scroll event, and update for what is shown around it. The order of calls
 * matters, because scrolled compares each view with the one before.
 */
import { expect, it } from 'vitest';
import { ReaderPlace } from './readerPlace';

/**
 * With the defaults, the end is at a scrollTop of 5000 - 500 = 4500.
 */
const view = (scrollTop: number, scrollHeight = 5000, clientHeight = 500) => ({
  scrollTop,
  scrollHeight,
  clientHeight,
});

it('keeps the reader at the end while rows grow, until they move up', () => {
  const place = new ReaderPlace(true);
  place.broughtTo(view(4500));
  place.scrolled(view(4500, 5300), true);
  expect([place.isPinned, place.update(view(4500, 5300)).isAtBottom]).toEqual([true, true]);
  // Holding changes only what is reported: 500 px remain below, so the view is not at the bottom,
  // yet it stays pinned.
  expect([place.update(view(4500, 5300), true).isAtBottom, place.isPinned]).toEqual([false, true]);
  place.scrolled(view(4400, 5300), true);
  expect([place.isPinned, place.update(view(4400, 5300)).isAtBottom]).toEqual([false, false]);
  place.scrolled(view(4800, 5300), true);
  expect(place.isPinned).toBe(true);
});

it('stays at the end when what is below the list goes and comes back, larger, before the scroll is heard of', () => {
  const place = new ReaderPlace(true);
  place.broughtTo(view(4500));
  // A view 560 px high can scroll to 4440 at most. Once it is 460 px high, 100 px remain below,
  // but the changed height shows that the reader did not scroll up.
  place.scrolled(view(4440, 5000, 460), true);
  expect(place.isPinned).toBe(true);
  place.scrolled(view(4400, 5000, 460), true);
  expect(place.isPinned).toBe(false);
});

it('tells a reader who comes to the end from a list that has gone there', () => {
  const place = new ReaderPlace(true);
  place.broughtTo(view(4500));
  expect(place.scrolled(view(4500), true)).toBe(false);
  expect(place.scrolled(view(4500, 6000), true)).toBe(false);
  place.broughtTo(view(5500, 6000));
  expect(place.scrolled(view(5500, 6000), true)).toBe(false);
  // This leaves the end, so the next call counts as the reader's own return.
  expect(place.scrolled(view(5000, 6000), true)).toBe(false);
  expect(place.scrolled(view(5500, 6000), true)).toBe(true);
});

it('takes no list for read to its end that has stopped and then shrinks', () => {
  const place = new ReaderPlace(true);
  place.broughtTo(view(4500));
  place.stop();
  expect(place.scrolled(view(4500, 5020), true)).toBe(false);
  // The content shrinks by 20 px and the end comes to the view. The view is pinned again, but
  // false is returned because it was still waiting.
  expect(place.scrolled(view(4500, 5000), true)).toBe(false);
  expect(place.isPinned).toBe(true);
});

it('tells that news waits below a view that has stopped, however little', () => {
  const place = new ReaderPlace(true);
  place.stop();
  expect(place.update(view(4450)).isAtBottom).toBe(false);
  place.stay();
  expect(place.update(view(4450)).isAtBottom).toBe(true);
});

it('lets go of the end once for each jump, and does not take the end of a stretch for the newest', () => {
  const place = new ReaderPlace(true);
  const jump = {};
  expect([place.jumps(jump), place.jumps(jump), place.isPinned]).toEqual([true, false, false]);
  // The second argument is false as in a list that does not follow its end, so reaching the end
  // does not pin the view.
  place.scrolled(view(4500), false);
  expect(place.isPinned).toBe(false);
});
