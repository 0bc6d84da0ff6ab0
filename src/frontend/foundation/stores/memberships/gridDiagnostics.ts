/** For debugging member lists that re-render in a loop. Enabled by VITE_GRID_DIAGNOSTICS=true. */

const EVENTS_KEPT = 200;
const EXCESSIVE_EVENTS_PER_FRAME = 25;

interface GridEvent {
  /** Milliseconds since the page loaded. */
  at: number;
  /**
   * Advances only after frames with recorded events, so idle frames leave no gaps.
   */
  frame: number;
  scopeKey: string;
  event: string;
  details: Record<string, unknown>;
}

interface GridDiagnostics {
  events: GridEvent[];
  lastError?: { message: string; at: number; events: GridEvent[] };
}

declare global {
  interface Window {
    __ZULVO_MEMBERSHIP_GRID_DIAGNOSTICS__?: GridDiagnostics;
  }
}

const countsInFrame = new Map<string, number>();
let frame = 0;

function isGridDiagnosticsEnabled(): boolean {
  return import.meta.env.VITE_GRID_DIAGNOSTICS === 'true';
}

function startRecording(): GridDiagnostics {
  const diagnostics: GridDiagnostics = { events: [] };
  window.addEventListener('error', ({ message }) => {
    // Copied, because recording goes on changing `events` after the error.
    diagnostics.lastError = { message, at: performance.now(), events: [...diagnostics.events] };
  });
  return diagnostics;
}

export function recordGridEvent(
  scopeKey: string,
  event: string,
  details: Record<string, unknown> = {},
): void {
  if (!isGridDiagnosticsEnabled()) return;
  // An empty map means that no callback is pending, so the first event of a frame schedules the
  // only one.
  if (countsInFrame.size === 0) {
    requestAnimationFrame(() => {
      countsInFrame.clear();
      frame += 1;
    });
  }
  const kind = `${scopeKey} ${event}`;
  const count = (countsInFrame.get(kind) ?? 0) + 1;
  countsInFrame.set(kind, count);
  // Equality warns once per scope, event and frame: the 25th call warns, the 26th stays silent.
  if (count === EXCESSIVE_EVENTS_PER_FRAME) {
    console.warn(`[membership-grid] excessive ${event} callbacks in one frame`, { scopeKey, count });
  }

  // The first recorded event starts the recording, so the error listener is added once and misses
  // earlier errors.
  window.__ZULVO_MEMBERSHIP_GRID_DIAGNOSTICS__ ??= startRecording();
  const { events } = window.__ZULVO_MEMBERSHIP_GRID_DIAGNOSTICS__;
  events.push({ at: performance.now(), frame, scopeKey, event, details });
  // One event is added per call, so dropping one is enough: the 201st pushes out the oldest.
  if (events.length > EVENTS_KEPT) events.shift();
}
