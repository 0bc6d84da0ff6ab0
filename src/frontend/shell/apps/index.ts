/** Two showcase screens, reachable only by their routes. They neither read nor send data. */
export { AppsScreen } from './AppsScreen';
export { MarketplaceScreen } from './MarketplaceScreen';
