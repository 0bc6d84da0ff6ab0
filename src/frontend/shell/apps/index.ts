/** Two showcase screens that only their routes lead to. They read nothing and send nothing. */
export { AppsScreen } from './AppsScreen';
export { MarketplaceScreen } from './MarketplaceScreen';
