/** The list column: the search, the view and scope controls, and the resulting list. */

export type { ChatCategory, SelectedCategory } from './categories';
export { UnifiedChatPanel } from './UnifiedChatPanel';
