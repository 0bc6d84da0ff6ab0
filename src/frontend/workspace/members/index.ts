/** The members of a workspace or subgroup as cards: their roles, removal, and the transfer of ownership. */
export { OrganizationMembersTab } from './OrganizationMembersTab';
export { SubgroupMembersPanel } from './SubgroupMembersPanel';
