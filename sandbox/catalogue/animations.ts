/** Runs in the page: resolves when every finite animation has ended. */
export function restOfAnimations() {
  const animations = document
    .getAnimations()
    .filter(
      ({ effect, timeline }) => timeline === document.timeline && effect?.getTiming().iterations !== Infinity,
    );
  return Promise.allSettled(animations.map(({ finished }) => finished));
}
