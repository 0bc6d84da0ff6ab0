// Changes on Telegram that the page asks for as a whole, and the topics of forums that it shows and changes.

export { TelegramCommandRunner } from './command-runner';
export { ForumTopicWatcher } from './forum-topic-watcher';
export { forumTopicMutationMethods } from './topic-changes';
