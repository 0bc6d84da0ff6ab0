/*
 * Checks the life of toasts under fake timers: shown, hidden, expired, dismissed or cut off by
 * unmounting. `Reader` sits inside the provider and hands its context value to the module variable
 * `toasts`, so a test has to render before it calls `show`. Results are read back from the
 * rendered `status` elements.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useContext } from 'react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ToastContext, type ToastOptions, ToastProvider, type Toasts } from './ToastProvider';

let toasts: Toasts;

function Reader() {
  toasts = useContext(ToastContext)!;
  return null;
}

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  // Unmounts while the timers are still fake, so that the provider's cleanup clears them on the
  // clock that made them.
  cleanup();
  vi.useRealTimers();
});

const provider = (hidden = false) => (
  <ToastProvider hidden={hidden}>
    <Reader />
  </ToastProvider>
);
const renderProvider = () => render(provider());

function show(options: ToastOptions): string {
  let id = '';
  // `act` flushes the state update, so the toast is already rendered when its id is returned.
  act(() => {
    id = toasts.show(options);
  });
  return id;
}

const shown = () => screen.queryAllByRole('status').map((toast) => toast.textContent);

describe('ToastProvider', () => {
  it('shows nothing while hidden, and afterwards what is still to be read', () => {
    const { rerender } = renderProvider();
    show({ title: 'short', duration: 100 });
    rerender(provider(true));
    show({ title: 'kept', duration: 0 });
    expect(shown()).toEqual([]);
    // Time runs on while hidden: `short` ends at 100 ms, before the toasts come back into sight.
    act(() => vi.advanceTimersByTime(100));
    rerender(provider());
    expect(shown()).toEqual(['kept']);
  });

  it('shows toasts in order and removes each after its own time', () => {
    renderProvider();
    const ids = [
      show({ title: 'default' }),
      show({ title: 'short', duration: 100, variant: 'success' }),
      show({ title: 'kept', duration: 0, variant: 'error' }),
    ];
    expect(ids).toEqual(['toast-1', 'toast-2', 'toast-3']);
    expect(shown()).toEqual(['default', 'short', 'kept']);
    act(() => vi.advanceTimersByTime(100));
    expect(shown()).toEqual(['default', 'kept']);
    // 100 + 5900 reaches the default duration of 6000 ms.
    act(() => vi.advanceTimersByTime(5900));
    expect(shown()).toEqual(['kept']);
    act(() => vi.advanceTimersByTime(60_000));
    expect(shown()).toEqual(['kept']);
  });

  it('runs the action of a toast once and removes it; the close button only removes it', () => {
    renderProvider();
    const onClick = vi.fn();
    const action = { label: 'Undo', onClick };
    show({ title: 'a', action });
    show({ title: 'b', action });
    fireEvent.click(screen.getAllByRole('button', { name: 'Dismiss notification' })[0]!);
    expect(onClick).not.toHaveBeenCalled();
    fireEvent.click(screen.getByRole('button', { name: 'Undo' }));
    expect(onClick).toHaveBeenCalledOnce();
    expect(shown()).toEqual([]);
    // `toast-1` is already gone, so this changes nothing. Numbers aren't reused either: after two
    // toasts the next is `toast-3`.
    act(() => toasts.dismiss('toast-1'));
    expect(show({ title: 'c' })).toBe('toast-3');
  });

  it('leaves no timer behind', () => {
    const { unmount } = renderProvider();
    show({ title: 'a' });
    unmount();
    expect(vi.getTimerCount()).toBe(0);
  });
});
