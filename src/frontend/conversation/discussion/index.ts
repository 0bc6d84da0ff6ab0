/** The comments under a channel post. */
export { DiscussionView } from './DiscussionView';
export type { ChannelPost } from './useDiscussion';
