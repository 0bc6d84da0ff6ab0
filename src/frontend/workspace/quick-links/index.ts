/** The quick links of a workspace, and their editor. */
export { QuickLinksGrid } from './QuickLinksGrid';
