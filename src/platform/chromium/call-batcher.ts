/**
 * Sends calls to a page in their order, and those that come while the page is busy as one script. A call to an idle
 * page is sent at once; a flood, such as the chats of a large account, is packed into few messages.
 */
export class CallBatcher {
  private waiting = '';
  private underWay = 0;

  constructor(
    /** Runs a script in the page; settles when the page has done so, or is gone. */
    private readonly run: (script: string) => Promise<unknown>,
    /** A script of this length is sent whether or not the page is busy. */
    private readonly fullLength: number,
  ) {}

  add(call: string): void {
    if (this.waiting.length + call.length > this.fullLength) this.flush();
    this.waiting += `${call};`;
    if (this.underWay === 0) this.flush();
  }

  /** Sends what waits, so that it is not overtaken by a message that is sent another way. */
  flush(): void {
    if (!this.waiting) return;
    const script = this.waiting;
    this.waiting = '';
    this.underWay++;
    const next = () => {
      if (--this.underWay === 0) this.flush();
    };
    this.run(script).then(next, next); // a failure means that the page is gone
  }
}
