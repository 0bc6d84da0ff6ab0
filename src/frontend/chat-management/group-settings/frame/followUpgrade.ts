import type { TelegramWorkflowResult } from '../../../../shared/telegram-commands';
import { guardSession } from '../../../foundation/stores';
import { WorkflowError } from '../../../telegram/data';
import type { SettingsViewProps } from './settingsView';

/** Awaits a change that may make a supergroup of a basic group. An upgrade stays done when a later step fails. */
export async function followUpgrade(
  change: Promise<TelegramWorkflowResult>,
  { chat, onUpgrade }: Pick<SettingsViewProps, 'chat' | 'onUpgrade'>,
): Promise<void> {
  const inSession = guardSession();
  const follow = (result: TelegramWorkflowResult) => {
    if (inSession() && result.chat && result.chat.id !== chat.id) onUpgrade(result.chat.id);
  };
  try {
    follow(await change);
  } catch (error) {
    if (error instanceof WorkflowError) follow(error.result);
    throw error;
  }
}
