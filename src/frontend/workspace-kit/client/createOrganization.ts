import { whileUserStays } from '../../foundation/routes';
import { useOrganizationsStore, useSelectedWorkspaceStore } from '../../foundation/stores';
import { type NamedAvatarDetails, saveNewOrganization } from './workspaceCommands';

/** Creates a workspace from a name or a form, and selects it once it is listed if the user still waits for it. */
export async function createOrganization(form: string | NamedAvatarDetails): Promise<void> {
  const stays = whileUserStays();
  const { name, ...avatar } = typeof form === 'string' ? { name: form } : form;
  const { orgId } = await saveNewOrganization(name, avatar);

  // The response may arrive before the list contains the workspace.
  const selectIfListed = () => {
    if (!stays()) return unsubscribe();
    const created = useOrganizationsStore.getState().organizations.find(({ id }) => id === orgId);
    if (!created) return;
    unsubscribe();
    useSelectedWorkspaceStore.getState().setOrganization(created);
  };
  const unsubscribe: () => void = useOrganizationsStore.subscribe(selectIfListed);
  selectIfListed();
}
