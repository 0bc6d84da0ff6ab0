interface Integration {
  name: string;
  // the client's own types differ between its two packages
  processEvent?: (event: never, hint: never, client: never) => unknown;
}

/**
 * The client drops an event that equals the one before it; repeated messages, such as warnings, must all be
 * reported.
 */
export function keepRepeatedMessages<I extends Integration>(integration: I): I {
  const { name, processEvent } = integration;
  if (name !== 'Dedupe' || !processEvent) return integration;
  return {
    ...integration,
    processEvent: (event: { message?: string }, ...rest: [never, never]) =>
      event.message ? event : processEvent.call(integration, event as never, ...rest),
  };
}
