import type { Listeners } from './listeners';
import type { ShellAppEvents } from './shell';

export interface QuitSteps {
  /** Closes every window and calls back when the last one is gone. */
  closeWindows(done: () => void): void;
  /** Ends the process. */
  end(exitCode: number): void;
}

/**
 * The order in which the program ends, the same for every host: `before-quit` (which may hold it back), the
 * windows, `will-quit`, `quit`, the process. `window-all-closed` belongs to closing by hand and is left out.
 */
export class QuitSequence {
  private underWay = false;

  constructor(
    private readonly events: Listeners<ShellAppEvents>,
    private readonly steps: QuitSteps,
  ) {}

  quit(): void {
    if (this.underWay) return;
    let held = false;
    this.events.emit('before-quit', {
      preventDefault: () => {
        held = true;
      },
    });
    // A listener may have asked again and got through while this request was held back.
    if (held || this.underWay) return;
    this.underWay = true;
    this.steps.closeWindows(() => {
      this.events.emit('will-quit', undefined);
      this.events.emit('quit', { exitCode: 0 });
      this.steps.end(0);
    });
  }

  /** To be called after each window that closed. */
  windowClosed(windowsLeft: number): void {
    if (windowsLeft === 0 && !this.underWay) this.events.emit('window-all-closed', undefined);
  }
}
