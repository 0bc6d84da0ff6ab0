import type { Page } from 'playwright-core';
import { expect } from 'vitest';

interface Heard {
  /** The accessible name of the focused element. */
  focus: string;
  /** The roles of the focused element and of those around it, innermost first. */
  roles: readonly string[];
  /** All that the page has had announced and still shows. */
  said: string;
}

interface Focus extends Heard {
  /** Tells focused elements apart. */
  focusId: string | undefined;
}

/** Uses a page as somebody who does not see it: only by keys, and by what the browser tells a screen reader. */
export async function useScreenReader(page: Page) {
  const browser = await page.context().newCDPSession(page);
  await browser.send('Accessibility.enable');

  async function listen(): Promise<Focus> {
    const { nodes } = await browser.send('Accessibility.getFullAXTree');
    type Node = (typeof nodes)[number];
    const byId = new Map(nodes.map((node) => [node.nodeId, node]));
    const pathOf = (node?: Node): Node[] => (node ? [node, ...pathOf(byId.get(node.parentId ?? ''))] : []);
    const has = (name: string, value: unknown) => (node: Node) =>
      node.properties?.some((property) => property.name === name && property.value.value === value);
    const focused = pathOf(nodes.findLast(has('focused', true)));
    return {
      focusId: focused[0]?.nodeId,
      focus: String(focused[0]?.name?.value),
      roles: focused.map(({ role }) => String(role?.value)),
      said: nodes
        .filter((node) => node.role?.value === 'StaticText' && pathOf(node).some(has('live', 'polite')))
        .map(({ name }) => String(name?.value))
        .join(''),
    };
  }

  const hears = (test: (heard: Heard) => boolean) =>
    expect.poll(async () => test(await listen()), { message: String(test) }).toBe(true);

  /** Presses a key that moves the focus. Returns what is heard there once it has loaded. */
  async function move(key: string, before?: Focus): Promise<Focus> {
    const { focusId } = before ?? (await listen());
    await page.keyboard.press(key);
    let heard!: Focus;
    const hasArrived = async () => {
      heard = await listen();
      return heard.focusId !== focusId && !heard.focus.includes('Loading');
    };
    await expect.poll(hasArrived, { message: key }).toBe(true);
    return heard;
  }

  /** Returns how often the key was pressed. */
  async function moveUntil(key: string, test: (heard: Heard) => boolean): Promise<number> {
    let heard = await listen();
    let presses = 0;
    for (; !test(heard); presses++) {
      expect(presses, `${key} until ${test}`).toBeLessThan(30);
      heard = await move(key, heard);
    }
    return presses;
  }

  return { hears, move, moveUntil };
}
