/*
 * Wraps a topic's button in a context menu. `useTopicMenu` supplies the items, the user's
 * capabilities and the delete confirmation, which is rendered next to the menu.
 */
import type { ReactElement } from 'react';
import { type BasicMenuItem, ContextMenu } from '../../foundation/ui';
import { type TopicProps, useTopicMenu } from './useTopicMenu';

/** The context menu of a topic's tab or row. */
export function TopicContextMenu({ children, ...props }: TopicProps & { children: ReactElement }) {
  const { capabilities, pinItem, muteItem, closeItem, deleteItem, deleteConfirmation } = useTopicMenu(props);
  // A missing capability leaves `false` here, which is filtered out below. The mute and delete
  // items are copied to change their labels, so the hook's own items stay as they are.
  const entries: Array<BasicMenuItem | false> = [
    capabilities.canPin && pinItem,
    capabilities.canMute && { ...muteItem, label: `${muteItem.label} notifications` },
    capabilities.canClose && closeItem,
    capabilities.canDelete && { ...deleteItem, label: 'Delete', separatorBefore: true },
  ];
  return (
    <>
      <ContextMenu
        ariaLabel={`Actions for ${props.topic.name}`}
        menuItems={entries.filter((entry) => entry !== false)}
      >
        {children}
      </ContextMenu>
      {deleteConfirmation}
    </>
  );
}
