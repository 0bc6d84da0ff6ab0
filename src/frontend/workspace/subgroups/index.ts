/** A workspace's subgroups as cards, and the side panel that a card opens. */
export { SubgroupsTab } from './SubgroupsTab';
