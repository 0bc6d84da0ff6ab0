/*
 * Renders the header's topic menu and the dialogs that it opens. `useTopicMenu` provides the
 * shared items and actions; this component arranges them, adds managing and group info, and holds
 * whether the rename dialog is open. The dialogs are siblings of the menu, so they do not depend
 * on its items staying mounted.
 */
import { type ReactElement, useState } from 'react';
import { Edit, Info, MoreVertical } from '../../foundation/icons';
import { BasicMenu, type BasicMenuItem } from '../../foundation/ui';
import { ManageTopicDialog } from './ManageTopicDialog';
import { TopicIcon } from './TopicMarks';
import { topicName, topicStatusLabel } from './topicRules';
import styles from './topics.module.css';
import { type TopicProps, useTopicMenu } from './useTopicMenu';

interface TopicMenuContainerProps extends TopicProps {
  /** The content of the button that opens the menu. */
  children: ReactElement;
  className?: string;
  onOpenGroupInfo(): void;
}

/** The menu of the open topic, opened from the header's title. */
export function TopicMenuContainer({
  children,
  className,
  onOpenGroupInfo,
  ...props
}: TopicMenuContainerProps) {
  // `topic` is taken from `props` rather than split off in the parameter list, because
  // `useTopicMenu` needs it too.
  const { topic } = props;
  const { actions, capabilities, muteItem, closeItem, deleteItem, deleteConfirmation } = useTopicMenu(props);
  // The dialog is mounted only while this is true, so each opening starts with the topic's current
  // name instead of an abandoned edit.
  const [isManaging, setIsManaging] = useState(false);

  // Closing and deleting go into a submenu. With neither capability the array is empty, and the
  // "More" entry below is left out.
  const more = [capabilities.canClose && closeItem, capabilities.canDelete && deleteItem].filter(
    (entry) => entry !== false,
  );
  // The order here is the order in the menu. "Group info" needs no capability, so the menu has at
  // least one entry.
  const entries: Array<BasicMenuItem | false> = [
    capabilities.canMute && { ...muteItem, separatorBefore: true },
    capabilities.canEdit && { label: 'Manage', icon: <Edit />, onClick: () => setIsManaging(true) },
    more.length > 0 && {
      label: 'More',
      ariaLabel: 'More topic actions',
      icon: <MoreVertical />,
      children: more,
    },
    { label: 'Group info', icon: <Info />, separatorBefore: true, onClick: onOpenGroupInfo },
  ];

  return (
    <>
      <BasicMenu
        ariaLabel="Topic options"
        align="start"
        className={className}
        icon={children}
        menuItems={entries.filter((entry) => entry !== false)}
        header={
          <div className={styles.menuHeader}>
            <TopicIcon color={topic.iconColor} />
            <span className={styles.lines}>
              <bdi className={styles.name}>{topicName(topic)}</bdi>
              <span className={styles.preview}>{topicStatusLabel(topic)}</span>
            </span>
          </div>
        }
      />
      {isManaging && (
        <ManageTopicDialog topic={topic} onRename={actions.rename} onClose={() => setIsManaging(false)} />
      )}
      {deleteConfirmation}
    </>
  );
}
