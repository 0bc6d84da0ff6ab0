import { useAsyncAction } from '../../foundation/kit';

/** Saves a workspace dialog, and closes it on success. */
export const useWorkspaceSave = <Args extends unknown[]>(
  dialog: { open: boolean; onClose(): void },
  save: (...args: Args) => Promise<unknown>,
  failureText: string,
) =>
  useAsyncAction(save, {
    scope: dialog.open,
    done: 'Workspace saved',
    describeError: failureText,
    onSuccess: dialog.onClose,
  });
