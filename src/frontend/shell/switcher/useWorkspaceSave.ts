import { useAsyncAction } from '../../foundation/kit';
import type { EntityDetailsValues } from '../../workspace-kit/entity-details';

/** The saving of a workspace dialog. Success closes it, and closing forgets a failure. */
export function useWorkspaceSave(
  save: (values: EntityDetailsValues) => Promise<unknown>,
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
