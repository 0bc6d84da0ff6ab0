/** The scroll metrics of an element, in pixels. */
export type View = Pick<Element, 'scrollTop' | 'scrollHeight' | 'clientHeight'>;

/** Far enough for an older page to load before the reader gets there. */
const NEAR_START_PX = 1200;
const NEAR_END_PX = 200;
/** Within this distance the view counts as scrolled to the end, and stays there. */
const PINNED_PX = 4;

const distanceToEnd = ({ scrollHeight, scrollTop, clientHeight }: View) =>
  scrollHeight - scrollTop - clientHeight;

export const isAtEnd = (view: View) => distanceToEnd(view) <= PINNED_PX;

/** The scroll position in a list: kept at its end, or somewhere above. */
export class ReaderPlace {
  private isAtBottom: boolean | null = null;
  private top = 0;
  private height = 0;
  private lastJump: object | null = null;

  /** `isPinned`: the view is at the end, and stays there when rows are added or grow. */
  constructor(public isPinned: boolean) {}

  /** Nothing has been rendered yet. */
  get isNew(): boolean {
    return this.isAtBottom === null;
  }

  /** Returns true once for each jump, which also unpins the view from the end. */
  jumps(jump: object): boolean {
    if (jump === this.lastJump) return false;
    this.lastJump = jump;
    this.isPinned = false;
    return true;
  }

  /**
   * Only scrolling up unpins the view: growing rows also increase the distance to the end. A view whose height changes is
   * scrolled by the browser.
   */
  scrolled(view: View, followsEnd: boolean): void {
    if (isAtEnd(view)) this.isPinned = followsEnd;
    else if (view.scrollTop < this.top && view.clientHeight === this.height) this.isPinned = false;
    this.broughtTo(view);
  }

  /** Called after the list itself has scrolled. */
  broughtTo({ scrollTop, clientHeight }: View): void {
    this.top = scrollTop;
    this.height = clientHeight;
  }

  /**
   * Returns what the surrounding components show; `hasChanged` is true if the bottom was reached or left.
   * `isHeld`: the view does not follow new rows for now.
   */
  update(view: View, isHeld = false): { isAtBottom: boolean; hasChanged: boolean; isNearStart: boolean } {
    const isAtBottom = (this.isPinned && !isHeld) || distanceToEnd(view) < NEAR_END_PX;
    const hasChanged = isAtBottom !== this.isAtBottom;
    this.isAtBottom = isAtBottom;
    return { isAtBottom, hasChanged, isNearStart: view.scrollTop < NEAR_START_PX };
  }
}
