/** The topics of a forum: selecting one, its menu, and its dialogs. */
export { CreateTopicDialog } from './CreateTopicDialog';
export { TopicStatusIcons } from './TopicMarks';
export { TopicMenuContainer } from './TopicMenuContainer';
export { TopicList, TopicTabBar } from './topicPickers';
export { topicName } from './topicRules';
export { type Forum, useForum } from './useForum';
