/** The measures of a scrolled element, in pixels. */
export type View = Pick<Element, 'scrollTop' | 'scrollHeight' | 'clientHeight'>;

/** Far enough for an older page to land before the reader gets there. */
const NEAR_START_PX = 1200;
const NEAR_END_PX = 200;
/** Within this distance the reader is at the very end, and is kept there. */
const PINNED_PX = 4;

const distanceToEnd = ({ scrollHeight, scrollTop, clientHeight }: View) =>
  scrollHeight - scrollTop - clientHeight;

/** Where the reader of a list is: kept at its end, or somewhere above. */
export class ReaderPlace {
  private isAtBottom: boolean | null = null;
  private top = 0;
  private lastJump: object | null = null;

  /** `isPinned`: the reader is at the end, and stays there whatever comes or grows. */
  constructor(public isPinned: boolean) {}

  /** Nothing has been drawn yet. */
  get isNew(): boolean {
    return this.isAtBottom === null;
  }

  /** True once for each jump, which lets go of the end. */
  jumps(jump: object): boolean {
    if (jump === this.lastJump) return false;
    this.lastJump = jump;
    this.isPinned = false;
    return true;
  }

  /** Only a move upwards lets go of the end: rows that grow also put distance between it and the reader. */
  scrolled(view: View, followsEnd: boolean): void {
    if (distanceToEnd(view) <= PINNED_PX) this.isPinned = followsEnd;
    else if (view.scrollTop < this.top) this.isPinned = false;
    this.top = view.scrollTop;
  }

  /** The list itself has scrolled to its end. */
  broughtToEnd(view: View): void {
    this.top = view.scrollTop;
  }

  /** What the reader's surroundings ask for; `hasChanged` tells that the bottom was reached or left. */
  look(view: View): { isAtBottom: boolean; hasChanged: boolean; isNearStart: boolean } {
    const isAtBottom = this.isPinned || distanceToEnd(view) < NEAR_END_PX;
    const hasChanged = isAtBottom !== this.isAtBottom;
    this.isAtBottom = isAtBottom;
    return { isAtBottom, hasChanged, isNearStart: view.scrollTop < NEAR_START_PX };
  }
}
