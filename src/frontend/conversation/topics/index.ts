/** The topics of a forum: choosing one, what may be done with it, and its dialogs. */
export { CreateTopicDialog } from './CreateTopicDialog';
export { TopicStatusIcons } from './TopicMarks';
export { TopicMenuContainer } from './TopicMenuContainer';
export { TopicList, TopicTabBar } from './topicPickers';
export { topicName } from './topicRules';
export { type Forum, useForum } from './useForum';
