import { type RefCallback, useCallback, useState } from 'react';

type VisibilityListener = (isVisible: boolean) => void;

/** Creates a function to watch elements, which share one observer. It returns a function to stop watching. */
function createVisibilityWatch(marginPx: number) {
  const listeners = new Map<Element, VisibilityListener>();
  let observer: IntersectionObserver | undefined;
  // `rootMargin` widens only the window; `scrollMargin` does the same for the lists that scroll inside it.
  const options = { rootMargin: `${marginPx}px`, scrollMargin: `${marginPx}px` };

  return (element: Element, listener: VisibilityListener): (() => void) => {
    if (typeof IntersectionObserver === 'undefined') {
      listener(true);
      return () => {};
    }
    observer ??= new IntersectionObserver((entries) => {
      for (const { target, isIntersecting } of entries) listeners.get(target)?.(isIntersecting);
    }, options);
    listeners.set(element, listener);
    observer.observe(element);
    return () => {
      listeners.delete(element);
      observer?.unobserve(element);
      if (listeners.size > 0) return;
      observer?.disconnect();
      observer = undefined;
    };
  };
}

const LAZY_MARGIN_PX = 200;

/** Reports whenever an element enters or leaves the view. */
export const watchInView = createVisibilityWatch(0);
const watchNearView = createVisibilityWatch(LAZY_MARGIN_PX);

/** A ref for an element, and whether it has ever been near the view. */
export function useLazyVisible<Target extends Element = HTMLDivElement>(): [RefCallback<Target>, boolean] {
  const [isVisible, setVisible] = useState(typeof IntersectionObserver === 'undefined');
  const ref = useCallback(
    (element: Target | null) => {
      if (!element || isVisible) return;
      return watchNearView(element, (isNear) => isNear && setVisible(true));
    },
    [isVisible],
  );
  return [ref, isVisible];
}

/** Starts a muted or user-started video. */
export function playVideo(video: HTMLVideoElement): void {
  // Fails if a pause interrupts it or the format is unknown; the still image stays either way.
  video.play()?.catch(() => {});
}

/** A ref for a looping video that plays only while it is visible. */
export function playWhileInView(video: HTMLVideoElement | null): (() => void) | undefined {
  if (!video) return undefined;
  return watchInView(video, (isVisible) => (isVisible ? playVideo(video) : video.pause()));
}
