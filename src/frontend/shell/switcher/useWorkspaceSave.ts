import { useAsyncAction } from '../../foundation/kit';

/** Saves a workspace dialog. Success closes the dialog, and closing it clears the error. */
export function useWorkspaceSave<Args extends unknown[]>(
  save: (...args: Args) => Promise<unknown>,
  failureText: string,
  onClose: () => void,
) {
  const action = useAsyncAction(save, {
    done: 'Workspace saved',
    describeError: failureText,
    onSuccess: onClose,
  });
  return {
    ...action,
    close() {
      action.setError(null);
      onClose();
    },
  };
}
