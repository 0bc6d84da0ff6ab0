/** The root of the page: its providers, background services and routes. */
export { AppRoot } from './AppRoot';
export {
  connectAhead,
  loadTypefacesLater,
  removeLegacyContactsEvents,
  trackWindowResizing,
} from './bootstrap';
export { RootErrorBoundary } from './RootErrorBoundary';
