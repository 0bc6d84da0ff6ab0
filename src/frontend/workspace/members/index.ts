/** The people of a workspace and of a subgroup as cards: their roles, their removal, and the handing over of ownership. */
export { OrganizationMembersTab } from './OrganizationMembersTab';
export { SubgroupMembersPanel } from './SubgroupMembersPanel';
