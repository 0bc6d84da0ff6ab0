import type { DesktopShell } from '../../platform/shell';
import type { StructuredLogger } from '../../shared/log-record';
import type { QuitTriggerTracker } from '../process';
import { updateBoxes } from './message-boxes';
import type { UpdateBackend } from './update-backend';

/** What both ways of installing an update need. */
export interface UpdateSurroundings {
  shell: Pick<DesktopShell, 'app' | 'dialogs' | 'opener' | 'updater' | 'windows'>;
  backend: Pick<UpdateBackend, 'recordEvent'>;
  logger: Pick<StructuredLogger, 'info' | 'warn' | 'error'>;
  quitTriggers: Pick<QuitTriggerTracker, 'mark'>;
}

/** The new version that the user is getting. */
export interface WantedUpdate {
  version: string;
  notes: string;
  /** Without it the program must not go on. */
  required: boolean;
}

export function quitForUpdate(
  { quitTriggers, shell }: Pick<UpdateSurroundings, 'quitTriggers' | 'shell'>,
  trigger: 'update-install' | 'update-required-failure',
): void {
  quitTriggers.mark(trigger);
  shell.app.quit();
}

/** After a failed installation: ends the program when it must not go on without the update. */
export async function endWithoutUpdate(
  surroundings: UpdateSurroundings,
  { required }: Pick<WantedUpdate, 'required'>,
  failure: string,
): Promise<void> {
  if (!required) return;
  await surroundings.shell.dialogs.message(updateBoxes.updateFailed(failure));
  quitForUpdate(surroundings, 'update-required-failure');
}
