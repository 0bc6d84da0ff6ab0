/** The name and avatar of a workspace, a subgroup or a new chat: the form, its rules and its dialogs. */
export { EntityDetailsDialog } from './EntityDetailsDialog';
export { AvatarChoices, EntityAvatar, EntityNameField } from './EntityFields';
export { clampEntityName, validateWorkspaceName } from './entityName';
export { SubgroupDialog } from './SubgroupDialog';
export {
  type EntityDetailsChanges,
  type EntityDetailsValues,
  useEntityDetailsForm,
} from './useEntityDetailsForm';
