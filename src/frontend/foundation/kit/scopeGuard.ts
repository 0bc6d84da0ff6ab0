import { useLayoutEffect, useState } from 'react';
import { Epoch } from '../../../shared/concurrency';
import { guardSession } from '../stores/resets';

/** Detects responses that arrive after the user, workspace or chat they were requested for has changed. */
export class ScopeGuard {
  private readonly scope = new Epoch();
  private readonly latest = new Epoch();

  /** Call before a request; the returned test is true until the scope is left or the user signs out. */
  begin(): () => boolean {
    const inScope = this.scope.begin();
    const inSession = guardSession();
    return () => inScope() && inSession();
  }

  /** Like `begin`, for requests of which only the latest counts, such as searches. */
  beginLatest(): () => boolean {
    this.latest.raise();
    const isLatest = this.latest.begin();
    const isCurrent = this.begin();
    return () => isLatest() && isCurrent();
  }

  /** Invalidates all requests begun so far, even if the same scope is entered again. */
  leave(): void {
    this.scope.raise();
  }
}

/** A guard that is left whenever `scope` (a user, workspace or chat id) changes, and at unmount. */
export function useScopeGuard(scope?: unknown): ScopeGuard {
  const [guard] = useState(() => new ScopeGuard());
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of scope is what ends the effect
  useLayoutEffect(() => () => guard.leave(), [guard, scope]);
  return guard;
}
