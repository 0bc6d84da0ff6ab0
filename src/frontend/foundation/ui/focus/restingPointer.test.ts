/*
 * Checks which mouse presses `guardRestingPointer` lets through, on a small page whose clock moves
 * only when a test moves it. Each act dispatches events with made-up times and places, and click
 * listeners record in `pressed` the controls that were hit. An act returns false once one of its
 * events is cancelled, so an ignored press sends no click.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { guardRestingPointer } from './restingPointer';

let stop: () => void;
let now = 0;
let pressed: string[] = [];

/** What the page has put under the pointer without the browser telling it. */
let hidden: Element | null;

beforeEach(() => {
  now = 10_000;
  pressed = [];
  hidden = null;
  // While `hidden` is null, a look at the page notes nothing. The mock is new for each test, so
  // its calls count from zero.
  document.elementFromPoint = vi.fn(() => hidden);
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  stop = guardRestingPointer();
  document.body.innerHTML = `
    <ul><li><button>Ada</button></li><li><button><b>Ben</b></button><a href="#ben">Link</a></li></ul>
    <p data-backdrop>Backdrop</p>`;
  for (const control of document.querySelectorAll('button, a, [data-backdrop]')) {
    control.addEventListener('click', () => pressed.push(control.textContent));
  }
});
afterEach(() => stop());

function named(name: string): Element {
  const control = [...document.querySelectorAll('button, a, p')].find(
    ({ textContent }) => textContent === name,
  );
  return control?.firstElementChild ?? control!;
}

/** Where the pointer is. */
let clientX = 0;

function fire(type: string, name: string, after = 0): boolean {
  now += after;
  const event = new PointerEvent(type, { bubbles: true, cancelable: true, pointerType: 'mouse', clientX });
  // An own property covers the read-only `timeStamp`. The guard compares it with
  // `performance.now()`, so both must follow the same clock.
  Object.defineProperty(event, 'timeStamp', { value: now });
  return named(name).dispatchEvent(event);
}
/** The pointer goes there, as the browser tells it. */
const move = (name: string, after = 0, distancePx = 40) => {
  clientX += distancePx;
  return fire('pointerover', name, after) && fire('pointermove', name);
};
/**
 * One pixel is below the guard's limit of 4, so the next press can still count as the second of a
 * double click.
 */
const tremble = (name: string, after = 0) => move(name, after, 1);
/**
 * The 40 pixels to the link make the guard forget the last press, and coming back to the same spot
 * does not restore it.
 */
const leaveAndReturn = (name: string, after = 0) => move('Link', after) && move(name, 0, -40);
/** The page puts another control under the resting pointer. */
const replace = (name: string, after = 0) => fire('pointerover', name, after);
const wheel = (name: string, after = 0) => fire('wheel', name, after);
const typeKey = (name: string, after = 0) => fire('keydown', name, after);
const press = (name: string, after = 0) => fire('pointerdown', name, after) && fire('click', name);

type Act = [typeof move, string, number?];

// Each case lists the acts, with the milliseconds before each, and the clicks that come through.
// In the first, Ben comes at 10,900 and is pressed at 11,250: 350 ms are too few for a reaction.
// The 400 of the second are just enough.
it.each<[string, Act[], string[]]>([
  [
    'a control that has just come',
    [
      [replace, 'Ben', 900],
      [press, 'Ben', 350],
    ],
    [],
  ],
  [
    'a control that has been there for a while',
    [
      [replace, 'Ben', 900],
      [press, 'Ben', 400],
    ],
    ['Ben'],
  ],
  [
    'a control that came and was then pointed at',
    [
      [replace, 'Ben', 900],
      [move, 'Ben', 100],
      [press, 'Ben'],
    ],
    ['Ben'],
  ],
  [
    'a control that was away for a moment',
    [
      [replace, 'Ben', 900],
      [replace, 'Ada', 50],
      [press, 'Ada', 50],
    ],
    ['Ada'],
  ],
  [
    'a row that takes the place of a pressed one',
    [
      [press, 'Ada', 900],
      [replace, 'Ben', 20],
      [press, 'Ben', 150],
    ],
    ['Ada'],
  ],
  [
    'the same control twice',
    [
      [press, 'Ada'],
      [press, 'Ada', 150],
    ],
    ['Ada', 'Ada'],
  ],
  [
    'what lies behind the dialog that a double click opens',
    [
      [press, 'Ada', 900],
      [replace, 'Backdrop', 20],
      [press, 'Backdrop', 150],
    ],
    ['Ada'],
  ],
  [
    'a row that takes the place of a pressed one while the hand trembles',
    [
      [press, 'Ada', 900],
      [tremble, 'Ben', 20],
      [press, 'Ben', 150],
    ],
    ['Ada'],
  ],
  [
    'what has taken the place of a pressed control, after pointing elsewhere',
    [
      [press, 'Ada', 900],
      [leaveAndReturn, 'Ben', 20],
      [press, 'Ben', 150],
    ],
    ['Ada', 'Ben'],
  ],
  [
    'several rows that follow each other in one place',
    [
      [press, 'Ada', 900],
      [replace, 'Ben', 20],
      [press, 'Ben', 300],
      [replace, 'Link', 20],
      [press, 'Link', 300],
    ],
    ['Ada', 'Ben', 'Link'],
  ],
  [
    'a neighbour right after another control',
    [
      [press, 'Ada', 900],
      [move, 'Ben', 90],
      [press, 'Ben', 90],
    ],
    ['Ada', 'Ben'],
  ],
  [
    'the last row that the wheel has brought',
    [
      [wheel, 'Ada', 900],
      [replace, 'Ben', 510],
      [press, 'Ben', 20],
    ],
    ['Ben'],
  ],
  [
    'what a key has brought',
    [
      [typeKey, 'Ada', 900],
      [replace, 'Ben', 200],
      [press, 'Ben', 20],
    ],
    ['Ben'],
  ],
  [
    'what comes long after a press',
    [
      [press, 'Ada', 900],
      [replace, 'Ben', 700],
      [press, 'Ben', 200],
    ],
    ['Ada'],
  ],
])('judges a press on %s', (_, acts, expected) => {
  move('Ada');
  // After the wheel, Ben comes within 700 ms (at 510) and so may be pressed 20 ms later. After a
  // press the limit is 400, so Ben, coming at 700, is still too new 200 ms later.
  for (const [act, name, after] of acts) act(name, after);
  expect(pressed).toEqual(expected);
});

it('knows how long a control has stood there although the browser tells it only with the press', async () => {
  move('Ada');
  now += 900;
  hidden = named('Ben');
  vi.mocked(document.elementFromPoint).mockClear();
  hidden.className = 'new';
  await vi.waitFor(() => expect(document.elementFromPoint).toHaveBeenCalled());
  // The guard noted Ben at 10,900 and keeps that time, as this event names the same control. The
  // press at 11,300 thus comes 400 ms later; counted from this event, it would be ignored.
  replace('Ben', 400);
  press('Ben');
  expect(pressed).toEqual(['Ben']);
});

// After 0 frames the guard still waits for its frame, after 1 for the timer that the frame has
// set. `stop` has to cancel either.
it.each([0, 1])('looks at the page no more once it is stopped %i frames after a change', async (frames) => {
  const nextFrame = () => new Promise(requestAnimationFrame);
  document.body.className = 'new';
  await Promise.resolve(); // the guard hears of the change
  for (let passed = 0; passed < frames; passed += 1) await nextFrame();
  stop();
  await nextFrame();
  await new Promise((resolve) => setTimeout(resolve));
  expect(document.elementFromPoint).not.toHaveBeenCalled();
});

it('lets a key click after a press that was ignored', () => {
  move('Ada');
  replace('Ben', 900);
  press('Ben', 10);
  // This ends the ignoring that the press began; otherwise the guard would swallow the click
  // below, too.
  named('Ben').dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, key: 'Enter' }));
  named('Ben').dispatchEvent(new MouseEvent('click', { bubbles: true }));
  expect(pressed).toEqual(['Ben']);
});
