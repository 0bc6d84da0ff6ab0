import { useEffect, useEffectEvent, useRef } from 'react';

/** Calls back when a download stops before the file is complete, so that nothing keeps waiting for it. */
export function useDownloadBrokeOff(
  isDownloading: boolean,
  file: string | null | undefined,
  onBrokeOff: () => void,
): void {
  const wasDownloading = useRef(false);
  const report = useEffectEvent(onBrokeOff);
  useEffect(() => {
    if (wasDownloading.current && !isDownloading && !file) report();
    wasDownloading.current = isDownloading;
  }, [isDownloading, file]);
}
