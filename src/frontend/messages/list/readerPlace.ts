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
  /** The list has stopped by itself, and the reader has not touched it since. */
  isWaiting = false;
  private isAtBottom: boolean | null = null;
  private top = 0;
  private height = 0;
  private isAway = false;
  private lastJump: object | null = null;

  /** `isPinned`: the view is at the end, and stays there when rows are added or grow. */
  constructor(public isPinned: boolean) {}

  /** Nothing has been rendered yet. */
  get isNew(): boolean {
    return this.isAtBottom === null;
  }

  /** Whether the list goes on by itself, now or with the next message. */
  get followsNews(): boolean {
    return this.isPinned || this.isWaiting;
  }

  /** The view stops before its end, at news that is higher than it. */
  stop(): void {
    this.isPinned = false;
    this.isWaiting = true;
  }

  /** The reader uses the list, and goes on by themselves if it has stopped. */
  stay(): void {
    this.isWaiting = false;
  }

  /** Lets a view that has stopped follow the end again. */
  goOn(): void {
    this.isPinned ||= this.isWaiting;
    this.isWaiting = false;
  }

  /** Returns true once for each jump, which also unpins the view from the end. */
  jumps(jump: object): boolean {
    if (jump === this.lastJump) return false;
    this.lastJump = jump;
    this.isPinned = this.isWaiting = false;
    return true;
  }

  /**
   * Only scrolling up unpins the view: growing rows also increase the distance to the end. A view whose height changes is
   * scrolled by the browser. Returns whether the reader has come to the end by themselves.
   */
  scrolled(view: View, followsEnd: boolean): boolean {
    const isReaderAway = this.isAway && !this.isWaiting;
    if (isAtEnd(view)) {
      this.isPinned = followsEnd;
      this.isWaiting = false;
    } else if (view.scrollTop < this.top && view.clientHeight === this.height) {
      this.isPinned = false;
    }
    this.broughtTo(view);
    return isReaderAway && !this.isAway;
  }

  /** Called after the list itself has scrolled. */
  broughtTo(view: View): void {
    this.top = view.scrollTop;
    this.height = view.clientHeight;
    this.isAway = !isAtEnd(view);
  }

  /**
   * Returns what the surrounding components show; `hasChanged` is true if the bottom was reached or left.
   * `isHeld`: the view does not follow new rows for now. If it has stopped by itself, what follows is news.
   */
  update(view: View, isHeld = false): { isAtBottom: boolean; hasChanged: boolean; isNearStart: boolean } {
    const isNearEnd = distanceToEnd(view) < NEAR_END_PX && !this.isWaiting;
    const isAtBottom = (this.isPinned && !isHeld) || isNearEnd;
    const hasChanged = isAtBottom !== this.isAtBottom;
    this.isAtBottom = isAtBottom;
    return { isAtBottom, hasChanged, isNearStart: view.scrollTop < NEAR_START_PX };
  }
}
