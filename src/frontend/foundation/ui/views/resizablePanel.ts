const KEY_STEP_PX = 16;
const SAVE_DELAY_MS = 300;

export interface PanelLimits {
  /** The local storage key of the width. */
  storageKey: string;
  /** The width when none is saved, and after a reset. */
  defaultWidthPx: number;
  minWidthPx: number;
  maxWidthPx: number;
  /** The largest share of the window's width. */
  maxViewportFraction: number;
  /** Overrides both the saved and the default width. */
  initialWidthPx?: number;
}

export interface PanelSize {
  width: number;
  /** The maximum for the current window. */
  maxWidthPx: number;
}

/** Runs only the last of the tasks scheduled within one frame. */
function createFrameSlot() {
  let frame = 0;
  const cancel = () => cancelAnimationFrame(frame);
  const request = (task: () => void) => {
    cancel();
    frame = requestAnimationFrame(task);
  };
  return { request, cancel };
}

/**
 * The width of a panel that can be resized, kept within its limits and saved. In a narrow window it shows
 * less than the user's width, which returns once the window is wide again.
 */
export class ResizablePanel {
  private wantedWidth: number;
  private size: PanelSize;
  private saveTimer: ReturnType<typeof setTimeout> | undefined;
  private endDrag: (() => void) | undefined;
  private onChange: (() => void) | undefined;

  constructor(private readonly limits: PanelLimits) {
    const saved = Number.parseInt(localStorage.getItem(limits.storageKey) ?? '', 10);
    this.wantedWidth = limits.initialWidthPx ?? (saved > 0 ? saved : limits.defaultWidthPx);
    this.size = this.fit(this.wantedWidth);
  }

  getSize = (): PanelSize => this.size;

  /** Follows the window's size. The returned function also ends a drag and saves a pending change. */
  attach = (onChange: () => void): (() => void) => {
    const frame = createFrameSlot();
    const refit = () => frame.request(() => this.show());
    this.onChange = onChange;
    window.addEventListener('resize', refit);
    return () => {
      window.removeEventListener('resize', refit);
      frame.cancel();
      this.endDrag?.();
      this.flushSave();
      this.onChange = undefined;
    };
  };

  reset = (): void => this.want(this.resetWidth);

  /** Handles a key on the grip. Returns whether it was one of the grip's keys. */
  press(key: string): boolean {
    const widths: Partial<Record<string, number>> = {
      ArrowLeft: this.size.width - KEY_STEP_PX,
      ArrowRight: this.size.width + KEY_STEP_PX,
      Home: this.limits.minWidthPx,
      End: this.limits.maxWidthPx,
    };
    const width = widths[key];
    if (key === 'Enter') this.reset();
    else if (width !== undefined) this.choose(width);
    else return false;
    return true;
  }

  startDrag(startX: number): void {
    this.endDrag?.();
    const startWidth = this.size.width;
    const { style } = document.body;
    const { cursor, userSelect } = style;
    const frame = createFrameSlot();
    let target = startWidth;

    const move = (x: number | undefined) => {
      if (x === undefined) return;
      target = startWidth + x - startX;
      frame.request(() => this.choose(target));
    };
    const moveMouse = (event: MouseEvent) => {
      event.preventDefault();
      move(event.clientX);
    };
    const moveTouch = (event: TouchEvent) => move(event.touches[0]?.clientX);
    const endEvents = ['mouseup', 'touchend', 'touchcancel'];
    const end = () => {
      this.endDrag = undefined;
      Object.assign(style, { cursor, userSelect });
      window.removeEventListener('mousemove', moveMouse);
      window.removeEventListener('touchmove', moveTouch);
      for (const name of endEvents) window.removeEventListener(name, end);
      frame.cancel();
      this.choose(target);
      this.flushSave();
    };

    this.endDrag = end;
    Object.assign(style, { cursor: 'col-resize', userSelect: 'none' });
    window.addEventListener('mousemove', moveMouse);
    window.addEventListener('touchmove', moveTouch);
    for (const name of endEvents) window.addEventListener(name, end);
  }

  private get resetWidth(): number {
    return this.limits.initialWidthPx ?? this.limits.defaultWidthPx;
  }

  private fit(width: number): PanelSize {
    const { minWidthPx, maxWidthPx, maxViewportFraction } = this.limits;
    const max = Math.max(
      minWidthPx,
      Math.round(Math.min(maxWidthPx, window.innerWidth * maxViewportFraction)),
    );
    return { width: Math.min(max, Math.max(minWidthPx, Math.round(width))), maxWidthPx: max };
  }

  /**
   * Sets a new width within the limits. Dragging against the window's limit keeps a larger preferred width.
   */
  private choose(width: number): void {
    const fitted = this.fit(width).width;
    if (fitted !== this.size.width) this.want(fitted);
  }

  private want(width: number): void {
    if (width === this.wantedWidth) return;
    this.wantedWidth = width;
    clearTimeout(this.saveTimer);
    this.saveTimer = setTimeout(() => this.flushSave(), SAVE_DELAY_MS);
    this.show();
  }

  private show(): void {
    const [before, size] = [this.size, this.fit(this.wantedWidth)];
    if (size.width === before.width && size.maxWidthPx === before.maxWidthPx) return;
    this.size = size;
    this.onChange?.();
  }

  private flushSave(): void {
    if (this.saveTimer === undefined) return;
    clearTimeout(this.saveTimer);
    this.saveTimer = undefined;
    try {
      localStorage.setItem(this.limits.storageKey, String(this.wantedWidth));
    } catch {
      // If storage is full, the panel starts at its old width next time.
    }
  }
}
