import { useCallback, useLayoutEffect, useState } from 'react';

/** The id of the element that contains the screens, beside the navigation rail. */
export const PAGE_CONTAINER_ID = 'app-page-container';

const pageContainer = () => document.getElementById(PAGE_CONTAINER_ID);

function watchPageWidth(onChange: () => void): () => void {
  const container = pageContainer();
  if (!container) {
    window.addEventListener('resize', onChange);
    return () => window.removeEventListener('resize', onChange);
  }
  const observer = new ResizeObserver(onChange);
  observer.observe(container);
  return () => observer.disconnect();
}

/** Whether the page container, or the window where there is none, is narrower than `widthPx`. */
export function useIsNarrowerThan(widthPx: number): boolean {
  // Measured only when the size changes: reading it at every render would force a layout each time.
  const measure = useCallback(() => (pageContainer()?.clientWidth ?? window.innerWidth) < widthPx, [widthPx]);
  const [isNarrower, setNarrower] = useState(measure);
  useLayoutEffect(() => {
    const update = () => setNarrower(measure());
    update();
    return watchPageWidth(update);
  }, [measure]);
  return isNarrower;
}
