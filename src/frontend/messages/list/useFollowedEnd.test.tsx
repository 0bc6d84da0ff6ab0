/*
 * Runs useFollowedEnd in a small list with a simulated layout and clock, and checks which message
 * is first in view as others arrive. The variables below are the state that the helpers share:
 * texts determines all heights, and top is the scroll position. A test adds messages with receive,
 * lets time go by with pass, and reads the result with firstInView. Sizes are reported to the hook
 * only when onResize is called by hand.
 */
import { act, cleanup, fireEvent, render } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useFollowedEnd } from './useFollowedEnd';

const VIEW_PX = 300;
const ROW_PX = 100;

let scroller: HTMLElement;
let top: number;
let texts: string[];
let isOpening: boolean;
let isAtBottom: boolean;
let rerender: (ui: React.ReactNode) => void;

function List({ shown }: { shown: readonly string[] }) {
  const rows = shown.map((text, index) => ({ key: String(index + 1), text }));
  const { scrollerRef, contentRef, onScroll } = useFollowedEnd({
    rows,
    startsAtEnd: true,
    followsEnd: true,
    isOpening,
    // Scrolls to the top of the row, or to the end if less than a view follows it.
    showFrom: (index) => scroller.scrollTo(0, topOf(index)),
    onNearStart() {},
    onAtBottomChange(value) {
      isAtBottom = value;
    },
  });
  return (
    <div ref={scrollerRef} onScroll={onScroll} data-testid="list">
      <div ref={contentRef}>
        {rows.map(({ key, text }) => (
          <div key={key} data-row={key}>
            <p dir="auto">{text}</p>
          </div>
        ))}
      </div>
    </div>
  );
}

/**
 * Up to 100 letters take 100 px, and 200 letters take 200 px, so three short messages fill the
 * view.
 */
const heightOf = (text: string) => ROW_PX * Math.max(1, text.length / 100);
const topOf = (index: number) => texts.slice(0, index).reduce((sum, text) => sum + heightOf(text), 0);

/** The simulated document has no layout: this gives each 100 letters the same height, and the list a view of three. */
function layOut() {
  const scrollTo = (value: number) => {
    // If the rows are lower than the view, the upper limit is negative, and the outer maximum
    // makes it 0.
    const next = Math.max(0, Math.min(value, topOf(texts.length) - VIEW_PX));
    if (next === top) return;
    top = next;
    // A browser also reports a scroll later, not during the call that causes it. The hook must
    // cope with that delay.
    setTimeout(() => act(() => scroller.dispatchEvent(new Event('scroll', { bubbles: true }))));
  };
  const define = (name: string, property: PropertyDescriptor) =>
    Object.defineProperty(scroller, name, { configurable: true, ...property });
  define('clientHeight', { value: VIEW_PX });
  define('scrollHeight', { get: () => topOf(texts.length) });
  define('scrollTop', { get: () => top, set: scrollTo });
  define('scrollTo', { value: (_: number, value: number) => scrollTo(value) });
  scroller.getBoundingClientRect = () => new DOMRect(0, 0, 100, VIEW_PX);
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockImplementation(function (this: HTMLElement) {
    return heightOf(this.textContent);
  });
  vi.spyOn(HTMLParagraphElement.prototype, 'getBoundingClientRect').mockImplementation(function (
    this: HTMLElement,
  ) {
    // Row keys count from 1, but topOf takes an index from 0. Subtracting top gives a position
    // within the view, which itself starts at 0.
    const row = Number(this.parentElement!.dataset.row) - 1;
    return new DOMRect(0, topOf(row) - top, 100, heightOf(this.textContent));
  });
}

let onResize: () => void;
const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms));
/** Friends write these messages at once, or that many. */
function receive(messages: readonly string[] | number) {
  // Heights follow texts at once, but the hook hears of them only through the rendering and the
  // resize below. The 50 ms at the end let the delayed scroll event arrive.
  texts = [...texts, ...(typeof messages === 'number' ? Array(messages).fill('Hello') : messages)];
  rerender(<List shown={texts} />);
  act(() => onResize());
  pass(50);
}
/**
 * The number of the first row whose lower edge is below the top of the view, so a row that is
 * partly cut off counts. At a top of 700 that is row 8, which ends at 800.
 */
const firstInView = () => texts.findIndex((_, index) => topOf(index + 1) > top) + 1;
let isHere: boolean;
function setUserHere(value: boolean) {
  // Set before the event, so that a listener that asks document.hasFocus() gets the new answer.
  isHere = value;
  act(() => window.dispatchEvent(new Event(value ? 'focus' : 'blur')));
}
/** Telegram's pictures, a group's info and so on open in front of the list. */
async function setInDialog(value: boolean) {
  // The element is outside the rendered tree, so cleanup does not remove it. A test that adds it
  // must also call this with false.
  if (value) document.body.append(Object.assign(document.createElement('div'), { ariaModal: 'true' }));
  else document.querySelector('[aria-modal]')?.remove();
  // Lets promise callbacks and mutation observers run before the test goes on.
  await act(async () => {});
}
/**
 * The key matters only to keyDown; the other events ignore it.
 */
const use = (type: 'wheel' | 'keyDown' | 'pointerDown' | 'pointerMove') =>
  fireEvent[type](scroller, { key: 'PageDown' });

beforeEach(() => {
  // The fake clock and the observer must be in place before the first render, while the layout
  // needs the rendered element and so comes after it.
  vi.useFakeTimers();
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(report: () => void) {
        onResize = report;
      }
      observe() {}
      disconnect() {}
    },
  );
  top = 0;
  texts = Array(10).fill('Hello');
  isHere = true;
  isOpening = false;
  vi.spyOn(document, 'hasFocus').mockImplementation(() => isHere);
  const view = render(<List shown={texts} />);
  rerender = view.rerender;
  scroller = view.getByTestId('list');
  layOut();
  act(() => onResize());
  pass(2000);
  // Ten rows are 1000 px high, so the end is at 700, with rows 8 to 10 in view. The numbers in all
  // tests build on this.
  expect(firstInView()).toBe(8);
});
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

it('follows thirty messages that nobody touches', () => {
  for (let message = 0; message < 30; message += 1) {
    receive(1);
    pass(1500);
  }
  expect(firstInView()).toBe(38);
});

it.each([
  ['the user was at another program', async (isAway: boolean) => setUserHere(!isAway)],
  ['a dialog covered the list', setInDialog],
])(
  'keeps the first message in view that came while %s, and leads on after the return',
  async (_, setAway) => {
    await setAway(true);
    for (let message = 0; message < 12; message += 1) {
      receive(1);
      pass(60_000);
    }
    // Row 11 is the first that came during the absence. After the return, the list leads on by one
    // view to 14, not to the end of the 23 rows, which would show 21 first.
    expect(firstInView()).toBe(11);
    await setAway(false);
    pass(1500);
    receive(1);
    expect(firstInView()).toBe(14);
  },
);

it('leaves all texts in view in place until there was time to read them, without a break', () => {
  const text = 'a'.repeat(100);
  receive([text]);
  receive(Array(9).fill(text));
  // Rows 11 to 13 hold 300 letters. They stay after 11 seconds, and give way to 14 after 13.
  for (const [seconds, first] of [
    [11, 11],
    [2, 14],
    [8, 14],
  ] as const) {
    pass(seconds * 1000);
    receive([text]);
    expect(firstInView()).toBe(first);
  }
  setUserHere(false);
  pass(60_000);
  receive([text]);
  setUserHere(true);
  pass(8000);
  receive([text]);
  // Rows 14 to 16 were in view for 8 seconds before the absence and 8 after it. The two don't add
  // up: the list leads on only after 13 seconds since the return.
  expect(firstInView()).toBe(14);
  pass(5000);
  receive([text]);
  expect(firstInView()).toBe(17);
});

it('leads on from the text that was cut off at the end of the view', () => {
  // The view holds text 11 and the upper half of 12. Text 12 therefore comes to the top next,
  // instead of being passed over.
  receive(Array(5).fill('a'.repeat(200)));
  pass(15_000);
  receive(1);
  expect(firstInView()).toBe(11);
  pass(2000);
  receive(1);
  expect(firstInView()).toBe(12);
});

it.each([
  ['is there', true, 13],
  ['has left it', false, 11],
])('passes over what comes while the chat opens only if the user %s', (_, isThere, first) => {
  isOpening = true;
  rerender(<List shown={texts} />);
  setUserHere(isThere);
  receive(5);
  // Of 15 rows, 13 is the first in view at the end, and 11 is the first new one.
  expect(firstInView()).toBe(first);
});

it('passes over nothing that comes into a chat whose messages were deleted', () => {
  texts = [];
  receive(0);
  pass(1500);
  setUserHere(false);
  receive(5);
  receive(5);
  expect(firstInView()).toBe(1);
});

it('stops at the beginning of news that is higher than the view, and goes on with the next message', () => {
  receive(5);
  receive(1);
  pass(5000);
  act(() => onResize());
  // Neither time nor a resize moves the list; only another message does. It then goes from 11 to
  // 14, the first row below the view.
  expect(firstInView()).toBe(11);
  receive(1);
  expect(firstInView()).toBe(14);
  pass(1500);
  receive(1);
  // Row 17 would be next, but only 18 rows exist, so the view ends up at the end with 16 first.
  expect(firstInView()).toBe(16);
});

it('goes on to tell that news waits below when the next message does not lead on', () => {
  receive(5);
  // The steps of receive are written out here to put a frame between the rendering and the resize.
  texts = [...texts, 'Hello'];
  rerender(<List shown={texts} />);
  pass(50); // The next frame begins before the new size is known.
  act(() => onResize());
  expect([firstInView(), isAtBottom]).toEqual([11, false]);
});

it('lets a text that is higher than the view be read before the next message leads on', () => {
  // Row 11 takes 100 px, which leaves 200 of the 400 px of row 12 in view.
  receive(['Our plan:', 'a'.repeat(400)]);
  pass(9000);
  receive(['No hurry :)']);
  expect(firstInView()).toBe(11);
  pass(8000);
  receive(1);
  expect(firstInView()).toBe(12);
});

it.each(['wheel', 'keyDown', 'pointerDown'] as const)(
  'leaves a reader alone who uses the list after it has stopped: %s',
  (type) => {
    receive(5);
    pass(1500);
    use(type);
    pass(60_000);
    receive(1);
    expect(firstInView()).toBe(11);
  },
);

it('leaves a reader alone who follows the lines with the mouse, but not for good', () => {
  receive(5);
  pass(1500);
  use('pointerMove');
  pass(3000);
  receive(1);
  pass(10_000);
  // The message that came 3 seconds after the mouse moved did not lead on. The one 10 seconds
  // later does.
  expect(firstInView()).toBe(11);
  receive(1);
  expect(firstInView()).toBe(14);
});

it('takes nothing for seen of which only the edge was in view', () => {
  use('pointerMove');
  receive(1);
  // From 700, this brings 15 of the 100 px of row 11 into view. If that counted as seen, the three
  // later rows would fit the view, and 12 would be first.
  scroller.scrollTo(0, top + 15);
  pass(600);
  use('pointerMove');
  pass(600);
  receive(3);
  pass(1000);
  expect(firstInView()).toBe(11);
});
