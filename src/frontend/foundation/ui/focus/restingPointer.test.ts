import { afterEach, beforeEach, expect, it } from 'vitest';
import { guardRestingPointer } from './restingPointer';

let stop: () => void;
let now = 0;
let pressed: string[] = [];

beforeEach(() => {
  now = 10_000;
  pressed = [];
  stop = guardRestingPointer();
  document.body.innerHTML = `
    <ul><li><button>Ada</button></li><li><button><b>Ben</b></button><a href="#ben">Link</a></li></ul>
    <p data-backdrop>Backdrop</p>
    <div role="dialog"><p tabindex="0">List</p><div data-dialog-foot><button>Next</button><button>Create</button></div></div>`;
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

function fire(type: string, name: string, after = 0): boolean {
  now += after;
  const event = new PointerEvent(type, { bubbles: true, cancelable: true, pointerType: 'mouse' });
  Object.defineProperty(event, 'timeStamp', { value: now });
  return named(name).dispatchEvent(event);
}
/** The pointer goes there, as the browser tells it. */
const move = (name: string, after = 0) => fire('pointerover', name, after) && fire('pointermove', name);
/** The page puts another control under the resting pointer. */
const replace = (name: string, after = 0) => fire('pointerover', name, after);
const wheel = (name: string, after = 0) => fire('wheel', name, after);
const press = (name: string, after = 0) => fire('pointerdown', name, after) && fire('click', name);

type Act = [typeof move, string, number?];

it.each<[string, Act[], string[]]>([
  [
    'a control that has just come',
    [
      [replace, 'Ben', 900],
      [press, 'Ben', 400],
    ],
    [],
  ],
  [
    'a control that has been there for a while',
    [
      [replace, 'Ben', 900],
      [press, 'Ben', 600],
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
    'what the wheel has brought',
    [
      [wheel, 'Ada', 900],
      [replace, 'Ben', 90],
      [press, 'Ben', 90],
    ],
    ['Ben'],
  ],
])('judges a press on %s', (_, acts, expected) => {
  move('Ada');
  for (const [act, name, after] of acts) act(name, after);
  expect(pressed).toEqual(expected);
});

it("lets the next step of a dialog be pressed at once, but not by the first step's double click", () => {
  move('Next');
  press('Next', 900);
  replace('Create', 10);
  press('Create', 150);
  expect(pressed).toEqual(['Next']);

  move('Next');
  press('Next', 900);
  replace('Create', 800);
  press('Create', 50);
  expect(pressed).toEqual(['Next', 'Next', 'Create']);
});

it.each([
  [
    'dialogs be closed',
    '<button aria-label="Close">First</button><button aria-label="Close">Second</button>',
  ],
  ['rows be picked', '<div data-emptied><button>First</button><button>Second</button></div>'],
])('lets several %s one after another, but not by a double click', (_, controls) => {
  document.body.insertAdjacentHTML('beforeend', controls);
  for (const name of ['First', 'Second']) named(name).addEventListener('click', () => pressed.push(name));
  move('First');
  press('First', 900);
  replace('Second', 10);
  press('Second', 150);
  expect(pressed).toEqual(['First']);
  press('Second', 150);
  expect(pressed).toEqual(['First', 'Second']);

  // Somebody else has taken the row away.
  move('First');
  replace('Second', 900);
  press('Second', 50);
  expect(pressed).toEqual(['First', 'Second']);
});

it('lets a key click after a press that was ignored', () => {
  move('Ada');
  replace('Ben', 900);
  press('Ben', 10);
  named('Ben').dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, key: 'Enter' }));
  named('Ben').dispatchEvent(new MouseEvent('click', { bubbles: true }));
  expect(pressed).toEqual(['Ben']);
});
