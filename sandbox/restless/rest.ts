/** Tells whether the page still says anywhere that something is under way. */
import { errors, type Page } from 'playwright-core';

const SIGNS =
  'svg[class*=spinner], [class*=_skeleton_], [aria-busy=true], [role=progressbar]:not([aria-valuenow])';
const WAITING_WORDS = /^(Loading|Searching|Saving|Checking|Creating|Updating)\b.*(\.\.\.|…)$/;

/** Returns a complaint for every spinner, placeholder or word of waiting that stays for the whole time. */
export async function awaitRest(page: Page, timeoutMs: number): Promise<string[]> {
  const signs = page
    .locator(SIGNS)
    .or(page.getByText(WAITING_WORDS))
    .and(page.locator(':not([inert] *)')) // a view that is kept off screen has paused its work
    .filter({ visible: true });
  try {
    await signs.first().waitFor({ state: 'detached', timeout: timeoutMs });
    return [];
  } catch (error) {
    if (!(error instanceof errors.TimeoutError)) throw error;
    const places = await signs.evaluateAll((all) =>
      all.map((it) => it.parentElement?.outerHTML.slice(0, 300)),
    );
    return [...new Set(places)].map((place) => `An endless spinner in ${place}`);
  }
}
