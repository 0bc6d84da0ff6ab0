import { act, cleanup, fireEvent, render } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useFollowedEnd } from './useFollowedEnd';

const VIEW_PX = 300;
const ROW_PX = 100;

let scroller: HTMLElement;
let top: number;
let count: number;
let rerender: (ui: React.ReactNode) => void;

function List({ last }: { last: number }) {
  const rows = Array.from({ length: last }, (_, index) => ({ key: String(index + 1) }));
  const { scrollerRef, contentRef, onScroll } = useFollowedEnd({
    rows,
    startsAtEnd: true,
    followsEnd: true,
    isOpening: false,
    showFrom: (index) => scroller.scrollTo(0, index * ROW_PX),
    onNearStart() {},
  });
  return (
    <div ref={scrollerRef} onScroll={onScroll} data-testid="list">
      <div ref={contentRef}>
        {rows.map(({ key }) => (
          <div key={key} data-row={key}>
            <p>{key}</p>
          </div>
        ))}
      </div>
    </div>
  );
}

/** The simulated document has no layout: this gives each row the same height, and the list a view of three. */
function layOut() {
  const scrollTo = (value: number) => {
    const next = Math.max(0, Math.min(value, count * ROW_PX - VIEW_PX));
    if (next === top) return;
    top = next;
    setTimeout(() => act(() => scroller.dispatchEvent(new Event('scroll', { bubbles: true }))));
  };
  const define = (name: string, property: PropertyDescriptor) =>
    Object.defineProperty(scroller, name, { configurable: true, ...property });
  define('clientHeight', { value: VIEW_PX });
  define('scrollHeight', { get: () => count * ROW_PX });
  define('scrollTop', { get: () => top, set: scrollTo });
  define('scrollTo', { value: (_: number, value: number) => scrollTo(value) });
  scroller.getBoundingClientRect = () => new DOMRect(0, 0, 100, VIEW_PX);
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockReturnValue(ROW_PX);
  vi.spyOn(HTMLParagraphElement.prototype, 'getBoundingClientRect').mockImplementation(function (
    this: HTMLElement,
  ) {
    return new DOMRect(0, (Number(this.textContent) - 1) * ROW_PX - top, 100, ROW_PX);
  });
}

let onResize: () => void;
const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms));
/** Friends write that many messages at once. */
function receive(messages: number) {
  count += messages;
  rerender(<List last={count} />);
  act(() => onResize());
  pass(50);
}
const firstInView = () => top / ROW_PX + 1;
const use = (type: 'wheel' | 'keyDown' | 'pointerDown' | 'pointerMove') =>
  fireEvent[type](scroller, { key: 'PageDown' });

beforeEach(() => {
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
  count = 10;
  const view = render(<List last={count} />);
  rerender = view.rerender;
  scroller = view.getByTestId('list');
  layOut();
  act(() => onResize());
  pass(2000);
  expect(firstInView()).toBe(8);
});
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

it('follows thirty messages that nobody touches, also beside another program', () => {
  vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  for (let message = 0; message < 30; message += 1) {
    receive(1);
    pass(1500);
  }
  expect(firstInView()).toBe(38);
});

it('stops at the beginning of news that is higher than the view, and goes on with the next message', () => {
  receive(5);
  receive(1);
  pass(5000);
  act(() => onResize());
  expect(firstInView()).toBe(11);
  receive(1);
  expect(firstInView()).toBe(14);
  pass(1500);
  receive(1);
  expect(firstInView()).toBe(16);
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
  expect(firstInView()).toBe(11);
  receive(1);
  expect(firstInView()).toBe(14);
});

it('takes nothing for seen of which only the edge was in view', () => {
  use('pointerMove');
  receive(1);
  scroller.scrollTo(0, top + 15);
  pass(600);
  use('pointerMove');
  pass(600);
  receive(3);
  pass(1000);
  expect(firstInView()).toBe(11);
});
