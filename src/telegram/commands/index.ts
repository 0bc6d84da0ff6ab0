// Changes on Telegram that the page asks for as a whole, and the topics of forums that it shows and changes.

export { TelegramCommandRunner, type TelegramCommandRunnerOptions } from './command-runner';
export { ForumTopicWatcher, type ForumTopicWatcherOptions } from './forum-topic-watcher';
export { forumTopicMutationMethods } from './topic-changes';
