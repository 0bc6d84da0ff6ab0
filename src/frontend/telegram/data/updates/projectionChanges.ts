import { useEffect, useEffectEvent } from 'react';
import type { TdChangeSet } from '../../../../shared/events';
import { EventRouter } from './eventRouter';

type Id = string | number;

/**
 * The changes of the mirror that a listener wants, by the fields of the change set: `true` for any change of
 * that kind, or the ids that matter. One match is enough.
 */
type ProjectionInterest =
  | 'all'
  | {
      [Field in keyof TdChangeSet]?: TdChangeSet[Field] extends string[]
        ? boolean | Id | readonly Id[]
        : boolean;
    };

function* routesOfChange(change: TdChangeSet): Iterable<string> {
  yield 'all';
  for (const [field, value] of Object.entries(change) as Array<[string, boolean | string[]]>) {
    const ids = Array.isArray(value) ? value : [];
    if (value === true || ids.length > 0) yield field;
    for (const id of ids) yield `${field}/${id}`;
  }
}

function routesOfInterest(interest: ProjectionInterest): string[] {
  if (interest === 'all') return [interest];
  return Object.entries(interest).flatMap(([field, wanted]) => {
    if (wanted === undefined || wanted === false) return [];
    return wanted === true ? [field] : [wanted].flat().map((id) => `${field}/${id}`);
  });
}

const router = new EventRouter<TdChangeSet>(
  (listener) => window.zulvo.chats.projection.onChanged(listener),
  routesOfChange,
);

/**
 * Calls the listener once per change set of the mirror that matches; returns a function that unsubscribes.
 */
export function onProjectionChange(
  interest: ProjectionInterest,
  listener: (change: TdChangeSet) => void,
): () => void {
  return router.subscribe(routesOfInterest(interest), listener);
}

/**
 * `onProjectionChange` while the component is mounted and the interest is not null. No argument needs to be
 * memoised.
 */
export function useProjectionChange(
  interest: ProjectionInterest | null,
  listener: (change: TdChangeSet) => void,
): void {
  const onChange = useEffectEvent(listener);
  const routes = interest ? routesOfInterest(interest).join(' ') : '';
  useEffect(() => (routes ? router.subscribe(routes.split(' '), onChange) : undefined), [routes]);
}
