/** A workspace's group chats as cards: all of them in the dashboard's tab, and those of one subgroup. */
export { ChatDialogs } from './ChatDialogs';
export { OrganizationChatsTab } from './OrganizationChatsTab';
export { SubgroupChatsPanel } from './SubgroupChatsPanel';
