import { logFailure } from '../../../foundation/observability';

type Listener<Event> = (event: Event) => void;

/** One subscription; an object, so that the same function can be subscribed twice. */
interface Subscriber<Event> {
  listener: Listener<Event>;
  isActive: boolean;
}

/**
 * Listens to a channel once, while there are subscribers, and passes each event only to those it concerns.
 */
export class EventRouter<Event> {
  private readonly routes = new Map<string, Set<Subscriber<Event>>>();
  private disconnect: (() => void) | null = null;

  constructor(
    private readonly connect: (listener: Listener<Event>) => () => void,
    private readonly routesOf: (event: Event) => Iterable<string>,
  ) {}

  /** Calls the listener once for each event on any of the routes; returns a function that unsubscribes. */
  subscribe(routes: readonly string[], listener: Listener<Event>): () => void {
    const subscriber = { listener, isActive: true };
    for (const route of routes) {
      this.routes.set(route, (this.routes.get(route) ?? new Set()).add(subscriber));
    }
    this.disconnect ??= this.connect((event) => this.dispatch(event));

    return () => {
      subscriber.isActive = false;
      for (const route of routes) {
        const subscribers = this.routes.get(route);
        subscribers?.delete(subscriber);
        if (subscribers?.size === 0) this.routes.delete(route);
      }
      if (this.routes.size > 0) return;
      this.disconnect?.();
      this.disconnect = null;
    };
  }

  private dispatch(event: Event): void {
    const concerned = new Set<Subscriber<Event>>();
    for (const route of this.routesOf(event)) {
      for (const subscriber of this.routes.get(route) ?? []) concerned.add(subscriber);
    }
    for (const subscriber of concerned) {
      try {
        if (subscriber.isActive) subscriber.listener(event);
      } catch (error) {
        // One failing listener must not block the others.
        logFailure('An update listener failed', error);
      }
    }
  }
}
