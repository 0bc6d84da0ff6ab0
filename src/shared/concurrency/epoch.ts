/**
 * Tells late work that it is obsolete. A service raises the epoch on sign-out, account change or reset;
 * what began earlier finds out at its next check.
 */
export class Epoch {
  private value = 0;

  /** Ends the present epoch. */
  raise(): void {
    this.value += 1;
  }

  /** A test for work that begins now: true until the epoch is raised. */
  begin(): () => boolean {
    const started = this.value;
    return () => this.value === started;
  }

  /** The same as a check that throws the given error once the epoch is over. */
  guard(makeError: () => Error): () => void {
    const isCurrent = this.begin();
    return () => {
      if (!isCurrent()) throw makeError();
    };
  }
}
