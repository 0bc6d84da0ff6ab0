/*
 * Turns the user's actions and Telegram's answers into the next state of a report, without sending
 * anything. `useReportFlow` dispatches a choice or submission just before its request and the
 * outcome once that settles, so `isSubmitting` is true in between. The reducer stacks the steps
 * left by a choice for going back, and `stepAfter` picks the step for each answer.
 */
import type * as Td from 'tdlib-types';

/** The step that Telegram's last response asks for. */
type ReportFlowState =
  | { kind: 'loading' }
  | { kind: 'options'; title: string; options: readonly Pick<Td.reportOption, 'id' | 'text'>[] }
  | { kind: 'text'; optionId: string }
  | { kind: 'success' }
  | { kind: 'error'; message: string };

export interface ReportFlow {
  step: ReportFlowState;
  /** The previous lists of reasons, newest last. */
  backStack: readonly ReportFlowState[];
  details: string;
  isSubmitting: boolean;
  /** Whether Telegram has asked for messages since the last choice or step back. */
  wereMessagesAsked: boolean;
}

type ReportEvent =
  | { type: 'chose' | 'submitted' | 'wentBack' }
  | { type: 'typed'; details: string }
  | { type: 'answered'; answer: Td.ReportChatResult; optionId?: string }
  | { type: 'failed'; message: string };

export const OPENING_FLOW: ReportFlow = {
  step: { kind: 'loading' },
  backStack: [],
  details: '',
  isSubmitting: true,
  wereMessagesAsked: false,
};

const MESSAGES_REQUIRED_TEXT = 'Telegram needs specific messages for this report, so it was not submitted.';

function stepAfter(flow: ReportFlow, answer: Td.ReportChatResult, optionId = ''): ReportFlowState {
  switch (answer._) {
    case 'reportChatResultOk':
      return { kind: 'success' };
    case 'reportChatResultOptionRequired':
      return { kind: 'options', title: answer.title, options: answer.options };
    case 'reportChatResultTextRequired':
      return { kind: 'text', optionId: answer.option_id };
    case 'reportChatResultMessagesRequired':
      // Messages cannot be selected here, so the user is asked for details instead, but only once.
      return flow.wereMessagesAsked
        ? { kind: 'error', message: MESSAGES_REQUIRED_TEXT }
        : { kind: 'text', optionId };
    default:
      return flow.step;
  }
}

export function reduceReport(flow: ReportFlow, event: ReportEvent): ReportFlow {
  switch (event.type) {
    case 'typed':
      return { ...flow, details: event.details };
    // Stacks nothing, so going back from the details, or from the error after them, leads to the
    // list of reasons.
    case 'submitted':
      return { ...flow, isSubmitting: true };
    // Stacks the step being left: after choosing in list A and then in list B the stack is [A, B],
    // and one step back shows B and leaves [A].
    case 'chose':
      return {
        ...flow,
        isSubmitting: true,
        wereMessagesAsked: false,
        backStack: [...flow.backStack, flow.step],
      };
    case 'wentBack':
      return {
        ...flow,
        step: flow.backStack.at(-1) ?? flow.step,
        backStack: flow.backStack.slice(0, -1),
        details: '',
        wereMessagesAsked: false,
      };
    case 'failed':
      return { ...flow, isSubmitting: false, step: { kind: 'error', message: event.message } };
    // `stepAfter` sees the flag as it was before this answer: the first request for messages finds
    // false and opens the details, the second finds true and gives the error.
    case 'answered':
      return {
        ...flow,
        isSubmitting: false,
        step: stepAfter(flow, event.answer, event.optionId),
        wereMessagesAsked: flow.wereMessagesAsked || event.answer._ === 'reportChatResultMessagesRequired',
      };
  }
}
