/** Tells whether the page still shows anywhere that something is in progress. */
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright-core';

const SIGNS =
  'svg[class*=spinner], [class*=_skeleton_], [aria-busy=true], [role=progressbar]:not([aria-valuenow])';
const WAITING_WORDS = /^(Loading|Searching|Saving|Checking|Creating|Updating)\b.*(\.\.\.|…)$/;
const LOOK_AGAIN_MS = 100;

/** Returns a message for every spinner, placeholder or waiting text that is still in view after the time. */
export async function awaitRest(page: Page, timeoutMs: number): Promise<string[]> {
  const signs = page.locator(SIGNS).or(page.getByText(WAITING_WORDS)).filter({ visible: true });
  const deadline = performance.now() + timeoutMs;
  for (;;) {
    const places = await signs.evaluateAll(placesInView);
    if (places.length === 0 || performance.now() > deadline) {
      return [...new Set(places)].map((place) => `An endless spinner in ${place}`);
    }
    await delay(LOOK_AGAIN_MS);
  }
}

/** Runs in the page. Elements outside the view may keep waiting until they are seen. */
function placesInView(signs: Element[]): string[] | Promise<string[]> {
  if (signs.length === 0) return [];
  return new Promise((resolve) => {
    const observer = new IntersectionObserver((entries) => {
      observer.disconnect();
      const inView = entries.filter(({ intersectionRatio }) => intersectionRatio > 0);
      resolve(inView.map(({ target }) => (target.parentElement ?? target).outerHTML.slice(0, 300)));
    });
    for (const sign of signs) observer.observe(sign);
  });
}
