import { setImmediate as nextTurn } from 'node:timers/promises';

/** The longest that a long computation keeps the event loop to itself. */
const SLICE_MS = 10;

/** Cuts a long computation into slices: awaited now and then, it gives the event loop a turn when its time is up. */
export class TimeSlicer {
  private sliceStartMs = performance.now();

  get isDue(): boolean {
    return performance.now() - this.sliceStartMs >= SLICE_MS;
  }

  async pause(): Promise<void> {
    await nextTurn();
    this.sliceStartMs = performance.now();
  }
}

/** Items sorted at one go, and comparisons between two looks at the clock. */
const SORT_RUN = 512;
const MERGE_SLICE = 128;

/** Sorts by merging, in time slices: tens of thousands of comparisons take long. */
export async function sortInSlices<T>(
  items: readonly T[],
  compare: (a: T, b: T) => number,
  slicer: TimeSlicer,
): Promise<T[]> {
  let runs: T[][] = [];
  for (let start = 0; start < items.length; start += SORT_RUN) {
    runs.push(items.slice(start, start + SORT_RUN).sort(compare));
    if (slicer.isDue) await slicer.pause();
  }
  while (runs.length > 1) {
    const merged: T[][] = [];
    for (let index = 0; index < runs.length; index += 2) {
      merged.push(await merge(runs[index] ?? [], runs[index + 1] ?? [], compare, slicer));
    }
    runs = merged;
  }
  return runs[0] ?? [];
}

async function merge<T>(
  left: T[],
  right: T[],
  compare: (a: T, b: T) => number,
  slicer: TimeSlicer,
): Promise<T[]> {
  const isInOrder = left.length === 0 || right.length === 0 || compare(left.at(-1) as T, right[0] as T) <= 0;
  if (isInOrder) return left.concat(right);
  const merged: T[] = [];
  let [l, r] = [0, 0];
  while (l < left.length && r < right.length) {
    const [a, b] = [left[l] as T, right[r] as T];
    const takeLeft = compare(a, b) <= 0;
    merged.push(takeLeft ? a : b);
    if (takeLeft) l += 1;
    else r += 1;
    if (merged.length % MERGE_SLICE === 0 && slicer.isDue) await slicer.pause();
  }
  return merged.concat(left.slice(l), right.slice(r));
}
