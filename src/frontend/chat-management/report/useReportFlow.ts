import { useEffect, useEffectEvent, useReducer, useRef } from 'react';
import { invokeOrThrow, refusalSentence } from '../../telegram/data';
import { OPENING_FLOW, reduceReport } from './reportFlow';

/**
 * One report, starting with its first request; another chat or other messages need a new component instance.
 */
export function useReportFlow(chatId: number, messageIds: readonly number[]) {
  const [flow, dispatch] = useReducer(reduceReport, OPENING_FLOW);

  const request = (optionId?: string, text?: string) => {
    invokeOrThrow('reportChat', {
      chat_id: chatId,
      message_ids: messageIds,
      ...(optionId !== undefined && { option_id: optionId }),
      ...(text && { text }),
    }).then(
      (answer) => dispatch({ type: 'answered', answer, optionId }),
      (error) => dispatch({ type: 'failed', message: refusalSentence(error) || 'Failed to submit report' }),
    );
  };

  // The first request may already submit the report, so it must not be repeated when an effect runs twice.
  const hasBegun = useRef(false);
  const begin = useEffectEvent(() => {
    if (!hasBegun.current) request();
    hasBegun.current = true;
  });
  useEffect(() => begin(), []);

  return {
    ...flow,
    choose(optionId: string) {
      dispatch({ type: 'chose' });
      request(optionId);
    },
    submitDetails(optionId: string) {
      dispatch({ type: 'submitted' });
      // With an empty text, Telegram would ask for it again.
      request(optionId, flow.details || ' ');
    },
    setDetails: (details: string) => dispatch({ type: 'typed', details }),
    goBack: () => dispatch({ type: 'wentBack' }),
  };
}
