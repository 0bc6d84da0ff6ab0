/** The list column: the search, the choice of view and scope, and the list that they lead to. */

export type { ChatCategory, SelectedCategory } from './categories';
export { UnifiedChatPanel } from './UnifiedChatPanel';
