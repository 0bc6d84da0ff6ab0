import { useAsyncAction } from '../../foundation/kit';

/** The saving of a workspace dialog. Success closes it, and closing forgets a failure. */
export function useWorkspaceSave<Args extends unknown[]>(
  save: (...args: Args) => Promise<unknown>,
  failureText: string,
  onClose: () => void,
) {
  const action = useAsyncAction(save, { describeError: failureText, onSuccess: onClose });
  return {
    ...action,
    close() {
      action.setError(null);
      onClose();
    },
  };
}
