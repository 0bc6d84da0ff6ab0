/*
 * Tests the persistent view, the width check and the resizable panel through rendered components.
 * Timers and animation frames are faked, since the panel refits and drags once a frame and saves
 * after a delay. `resizeWindow` is the shared way to change the window, and each test starts at
 * 1600 px with nothing saved.
 */
import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { PersistentView, useIsNarrowerThan, usePersistentViewActive, useResizablePanel } from '..';

/**
 * The width is set before the event, because listeners read `innerWidth` when they run. The frame
 * is then advanced because the panel refits in the next one.
 */
function resizeWindow(width: number) {
  vi.stubGlobal('innerWidth', width);
  fireEvent(window, new Event('resize'));
  act(() => vi.advanceTimersToNextFrame());
}

beforeEach(() => {
  // Must come before `resizeWindow`, which advances a fake frame.
  vi.useFakeTimers();
  resizeWindow(1600);
});
afterEach(() => {
  // Unmounting writes a pending width to the storage, so it has to come before the clearing, or
  // that width would reach the next test.
  cleanup();
  localStorage.clear();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function Activity() {
  return <p data-testid="screen">{String(usePersistentViewActive())}</p>;
}

it('mounts a view when it first comes on screen, and keeps it out of reach while it is hidden', () => {
  const nested = (outer: boolean) => (
    <PersistentView active={outer} mountOnFirstActive={false} mode="measured">
      <PersistentView active>
        <Activity />
      </PersistentView>
    </PersistentView>
  );
  // `mountOnFirstActive={false}` mounts the outer view at once, but the inner one is not on screen
  // inside it and so renders nothing yet.
  const { rerender } = render(nested(false));
  expect(screen.queryByTestId('screen')).toBeNull();
  rerender(nested(true));
  const content = screen.getByTestId('screen');
  expect([content.textContent, content.closest('[inert]')]).toEqual(['true', null]);
  rerender(nested(false));
  // Hiding the outer view keeps the same element in the document, and the inner view reports false
  // although its own `active` is still true.
  expect([content.isConnected, content.textContent]).toEqual([true, 'false']);
  expect(content.closest('[inert][aria-hidden="true"]')).not.toBeNull();
});

it("compares the window's width where there is no page container", () => {
  const { result } = renderHook(() => useIsNarrowerThan(640));
  // Exactly 640 is not narrower than 640; the comparison is strict.
  resizeWindow(640);
  expect(result.current).toBe(false);
  resizeWindow(639);
  expect(result.current).toBe(true);
});

function Panel() {
  const panel = useResizablePanel({ storageKey: 'width' });
  return (
    <button
      type="button"
      style={panel.style}
      onMouseDown={panel.onGripMouseDown}
      onKeyDown={panel.onGripKeyDown}
    />
  );
}

describe('a resizable panel', () => {
  const grip = () => screen.getByRole('button');
  const width = () => Number.parseInt(grip().style.width, 10);
  const saved = () => localStorage.getItem('width');

  // A saved 900 is cut to 560 by the fixed maximum, or to 400 by 40% of 1000 px. At 700 px that
  // share is 280, below the minimum, so 320 wins. A negative or unreadable value falls back to the
  // default of 360.
  it.each([
    ['412', 1600, 412],
    ['900', 1600, 560],
    ['900', 1000, 400],
    ['412', 700, 320],
    ['-5', 1600, 360],
    ['wide', 1600, 360],
  ])('saved as %s in a window of %i px starts at %i px', (stored, windowWidth, expected) => {
    localStorage.setItem('width', stored);
    resizeWindow(windowWidth);
    render(<Panel />);
    expect(width()).toBe(expected);
  });

  it('steps by keys and saves after a pause; a narrower window pulls it down only while it is narrow', () => {
    render(<Panel />);
    // ArrowLeft at 320 asks for 304 and stays at 320, ArrowRight gives 336, Enter resets to 360
    // and End goes to 560. No time passes in between, so nothing is saved yet.
    const widths = ['Home', 'ArrowLeft', 'ArrowRight', 'Enter', 'End'].map((key) => {
      fireEvent.keyDown(grip(), { key });
      return width();
    });
    expect([widths, saved()]).toEqual([[320, 320, 336, 360, 560], null]);
    vi.advanceTimersByTime(300);
    expect(saved()).toBe('560');
    resizeWindow(1000);
    expect(width()).toBe(400);
    // The key asks for 416, which fits to the 400 already shown, so the wanted 560 is neither
    // replaced nor saved over.
    fireEvent.keyDown(grip(), { key: 'ArrowRight' });
    vi.advanceTimersByTime(300);
    expect([width(), saved()]).toEqual([400, '560']);
    resizeWindow(1600);
    expect(width()).toBe(560);
  });

  it.each(['release', 'unmount'])('follows a drag once a frame, and saves it at its %s', (end) => {
    const { unmount } = render(<Panel />);
    // The drag starts at 360 px and x = 100, so moving to 130 gives 390, but only once the frame
    // has run.
    fireEvent.mouseDown(grip(), { clientX: 100 });
    fireEvent.mouseMove(window, { clientX: 130 });
    expect([width(), document.body.style.cursor]).toEqual([360, 'col-resize']);
    act(() => vi.advanceTimersToNextFrame());
    expect(width()).toBe(390);
    // No frame runs after this move. The end of the drag must apply the last target itself: 360 +
    // 150 - 100 = 410.
    fireEvent.mouseMove(window, { clientX: 150 });
    if (end === 'release') fireEvent.mouseUp(window);
    else unmount();
    expect([saved(), document.body.style.cursor]).toEqual(['410', '']);
  });
});
