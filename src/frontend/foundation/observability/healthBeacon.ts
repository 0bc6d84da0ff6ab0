import { addBreadcrumb, captureMessage } from '@sentry/react';
import type { PayloadOf } from '../../../core/bridge/contract';
import { collectHealthCounters } from './healthCounters';

type Heartbeat = PayloadOf<'observability:rendererHeartbeat'>;

const BEACON_INTERVAL_MS = 60_000;

// Shares of the heap limit. The gap between them avoids repeated warnings when usage hovers there.
const MEMORY_WARNING_RATIO = 0.75;
const MEMORY_RELIEF_RATIO = 0.6;

/** Chromium's own figures, which the DOM types omit. */
interface HeapFigures {
  usedJSHeapSize: number;
  totalJSHeapSize: number;
  jsHeapSizeLimit: number;
}

/** Reports the page's health to the main process every minute, and warns once each time memory runs low. */
export function startRendererHealthBeacon(): () => void {
  let previousBeat = performance.now();
  let isUnderPressure = false;

  const beat = () => {
    const now = performance.now();
    const driftMs = Math.round(Math.max(0, now - previousBeat - BEACON_INTERVAL_MS));
    previousBeat = now;
    const heap = (performance as { memory?: HeapFigures }).memory;
    const heartbeat: Heartbeat = {
      online: navigator.onLine,
      driftMs,
      domNodeCount: document.getElementsByTagName('*').length,
      counters: collectHealthCounters(),
      ...(heap && {
        jsHeapUsedMb: toMegabytes(heap.usedJSHeapSize),
        jsHeapTotalMb: toMegabytes(heap.totalJSHeapSize),
        jsHeapLimitMb: toMegabytes(heap.jsHeapSizeLimit),
      }),
    };

    if (heap) {
      const heapUsageRatio = heap.jsHeapSizeLimit > 0 ? heap.usedJSHeapSize / heap.jsHeapSizeLimit : 0;
      if (heapUsageRatio >= MEMORY_WARNING_RATIO && !isUnderPressure) {
        isUnderPressure = true;
        captureMessage('Renderer memory pressure', {
          level: 'warning',
          fingerprint: ['renderer-memory-pressure'],
          extra: { heapUsageRatio, ...heartbeat },
        });
      }
      if (heapUsageRatio < MEMORY_RELIEF_RATIO) isUnderPressure = false;
    }

    addBreadcrumb({
      category: 'health',
      level: 'info',
      message: 'renderer health beacon',
      data: { ...heartbeat },
    });
    // A failed delivery shows in the log as an unhandled rejection.
    void window.observability?.heartbeat({ ...heartbeat });
  };

  const timer = setInterval(beat, BEACON_INTERVAL_MS);
  return () => clearInterval(timer);
}

function toMegabytes(bytes: number): number {
  return Math.round(bytes / 1024 / 1024);
}
