import { flushSync } from 'react-dom';
import type { TelegramWorkflowResult } from '../../../../shared/telegram-commands';
import { guardSession } from '../../../foundation/stores';
import { WorkflowError } from '../../../telegram/data';
import type { SettingsViewProps } from './settingsView';

/** Awaits a change that may make a supergroup of a basic group. An upgrade stays done when a later step fails. */
export async function followUpgrade(
  change: Promise<TelegramWorkflowResult>,
  { group, onUpgrade }: Pick<SettingsViewProps, 'group' | 'onUpgrade'>,
): Promise<void> {
  const inSession = guardSession();
  const follow = (result: TelegramWorkflowResult) => {
    const newId = result.chat?.id ?? group.chat.id;
    // At once, so that the view is gone when a failure looks for a place to be told.
    if (inSession() && newId !== group.chat.id) flushSync(() => onUpgrade(newId));
  };
  try {
    follow(await change);
  } catch (error) {
    if (error instanceof WorkflowError) follow(error.result);
    throw error;
  }
}
