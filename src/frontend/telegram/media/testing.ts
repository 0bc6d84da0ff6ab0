import { act } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { onTestFinished, vi } from 'vitest';
import type { Sample } from '../../foundation/testing';

export const file = (id: number, path?: string): Sample<Td.file> => ({
  id,
  local: { path: path ?? '', is_downloading_completed: Boolean(path) },
});

/** A message of chat 1 whose date is its id. */
export const message = (id: number, content: Sample<Td.MessageContent>, fields: Sample<Td.message> = {}) =>
  ({ id, chat_id: 1, date: id, content, ...fields }) as Td.message;

/** Until the test ends, nothing is in view; the returned function moves all watched elements in or out. */
export function scriptVisibility(): (isIntersecting: boolean) => void {
  const watched = new Map<Element, (entries: object[]) => void>();
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(private readonly report: (entries: object[]) => void) {}
      observe = (target: Element) => watched.set(target, this.report);
      unobserve = (target: Element) => watched.delete(target);
      disconnect() {}
    },
  );
  onTestFinished(() => void vi.unstubAllGlobals());
  return (isIntersecting) =>
    act(() => {
      for (const [target, report] of [...watched]) report([{ target, isIntersecting }]);
    });
}
