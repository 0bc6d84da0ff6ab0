/** A channel on which the page asks and the main process answers once, or fails. */
export interface Channel<Payload, Answer> {
  /** The one value that the page sends; `void` when it sends none. */
  payload: Payload;
  answer: Answer;
}

/** What a channel without a payload carries. */
export type NoPayload = Channel<void, never>['payload'];
