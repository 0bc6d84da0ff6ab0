import { flushSync } from 'react-dom';
import type { TelegramWorkflowResult } from '../../../../shared/telegram-commands';
import { whileUserStays } from '../../../foundation/routes';
import { guardSession } from '../../../foundation/stores';
import { WorkflowError } from '../../../telegram/data';
import type { SettingsViewProps } from './settingsView';

/** Awaits a change that may upgrade a basic group. The supergroup remains even if a later step fails. */
export async function followUpgrade(
  change: Promise<TelegramWorkflowResult>,
  { group, onUpgrade }: Pick<SettingsViewProps, 'group' | 'onUpgrade'>,
): Promise<void> {
  const inSession = guardSession();
  const stays = whileUserStays();
  const follow = (result: TelegramWorkflowResult) => {
    const newId = result.chat?.id ?? group.chat.id;
    // Synchronous, so that the old view is already unmounted when a failure is reported.
    if (inSession() && newId !== group.chat.id) flushSync(() => onUpgrade(newId, stays));
  };
  try {
    follow(await change);
  } catch (error) {
    if (error instanceof WorkflowError) follow(error.result);
    throw error;
  }
}
