/** The root of the page: its providers, what runs behind the screens, and the route table. */
export { AppRoot } from './AppRoot';
export { loadTypefacesWhenIdle, removeLegacyContactsEvents, trackWindowResizing } from './bootstrap';
export { RootErrorBoundary } from './RootErrorBoundary';
