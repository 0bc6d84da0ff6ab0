/** The few links that a workspace keeps at hand, and their editor. */
export { QuickLinksGrid } from './QuickLinksGrid';
