/** Runs in the page: ends when every animation that has an end has reached it. */
export function restOfAnimations() {
  const animations = document
    .getAnimations()
    .filter(
      ({ effect, timeline }) => timeline === document.timeline && effect?.getTiming().iterations !== Infinity,
    );
  return Promise.allSettled(animations.map(({ finished }) => finished));
}
