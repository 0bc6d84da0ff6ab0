/** The lists of contacts: the workspace's tab, and the tab of one subgroup. */
export { ContactsPage } from './ContactsPage';
export { SubgroupContactsPanel } from './SubgroupContactsPanel';
