/** The name and avatar of a workspace, a subgroup or a new chat: the form, its rules and its dialogs. */
export { EntityDetailsDialog, type EntityDetailsDialogProps } from './EntityDetailsDialog';
export { EntityFields } from './EntityFields';
export { clampEntityName, type EntityKind, validateWorkspaceName } from './entityName';
export type { PreparedAvatar } from './prepareAvatarImage';
export { SubgroupDialog, type SubgroupDialogProps } from './SubgroupDialog';
export {
  type EntityDetailsChanges,
  type EntityDetailsForm,
  type EntityDetailsValues,
  useEntityDetailsForm,
} from './useEntityDetailsForm';
