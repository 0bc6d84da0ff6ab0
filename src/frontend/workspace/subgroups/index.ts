/** A workspace's subgroups as cards, and the side panel that one of them opens. */
export { SubgroupsTab } from './SubgroupsTab';
