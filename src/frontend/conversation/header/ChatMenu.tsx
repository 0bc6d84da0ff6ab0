/*
 * Builds the chat's "More options" menu and shows the dialog that an entry asks for. The rules in
 * `menuOptions` say which entries the user gets and how they are labelled; this component adds
 * icons and actions, and puts in the entries for topics and sharing, which have conditions of
 * their own. Muting sends its request directly, while the riskier entries set a state that mounts
 * a dialog.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { HOUR_SECONDS } from '../../../shared/time-units';
import {
  Add,
  AutoDelete,
  Delete,
  Info,
  Lock,
  LogOut,
  MoreVertical,
  NotificationOff,
  NotificationOn,
  Settings,
} from '../../foundation/icons';
import { useUserStore } from '../../foundation/stores';
import { BasicMenu, type BasicMenuItem } from '../../foundation/ui';
import { useFailureReport } from '../../telegram/content';
import {
  invokeSetChatNotificationSettings,
  isChatMuted,
  MUTE_FOREVER_SECONDS,
  useOwnChatStatus,
} from '../../telegram/data';
import { DeletePrivateChatDialog, LeaveGroupView, useDisableSharing } from '../../telegram/dialogs';
import { CreateTopicDialog } from '../topics';
import { ClearHistory } from './ClearHistory';
import styles from './header.module.css';
import { type ChatRibbonMenuOption, chatRibbonMenuOptions } from './menuOptions';

export interface ChatMenuProps {
  chat: Td.chat;
  /** The other user of a private chat. */
  user?: Td.user | null;
  isForum: boolean;
  onGroupInfoClick(): void;
  onManageGroupClick(): void;
}

/**
 * `seconds` is taken off each row before the rest becomes a menu item. The separators divide the
 * timed choices from the sound entry above them and from "Mute forever" below.
 */
const MUTE_DURATIONS = [
  { label: 'Mute for 1 hour', seconds: HOUR_SECONDS, separatorBefore: true },
  { label: 'Mute for 4 hours', seconds: 4 * HOUR_SECONDS },
  { label: 'Mute for 8 hours', seconds: 8 * HOUR_SECONDS },
  { label: 'Mute for 1 day', seconds: 24 * HOUR_SECONDS },
  { label: 'Mute for 3 days', seconds: 72 * HOUR_SECONDS },
  { label: 'Mute forever', seconds: MUTE_FOREVER_SECONDS, separatorBefore: true },
];

/**
 * "More options" and the dialogs that it opens. Must be keyed by the chat, so that its dialogs close with it.
 */
export function ChatMenu({ chat, user, isForum, onGroupInfoClick, onManageGroupClick }: ChatMenuProps) {
  // One state for all the dialogs, so at most one of them is open.
  const [dialog, setDialog] = useState<'topic' | 'clear' | 'delete' | 'leave' | null>(null);
  const options = useMenuOptions(chat);
  const sharing = useDisableSharing(chat);
  const muteItem = useMuteItem(chat);
  const isPrivate = chat.type._ === 'chatTypePrivate';

  // Gives false for an option that is disabled or absent. `item` is spread last, so its label
  // wins: a muted chat shows "Unmute", while an unmuted one brings no label and keeps "Mute
  // notifications".
  function entry(id: ChatRibbonMenuOption['id'], item: Partial<BasicMenuItem>): BasicMenuItem | false {
    const option = options.find((candidate) => candidate.id === id);
    return option?.enabled === true && { label: option.label, ...item };
  }

  // The array's order is the order on screen, and the false entries are filtered out before
  // rendering. While the user's status is loading, each `entry` call gives false, so just the
  // topic and sharing entries can appear.
  const entries: Array<BasicMenuItem | false> = [
    isForum && { label: 'Create Topic', icon: <Add />, onClick: () => setDialog('topic') },
    entry('mute', { ...muteItem, separatorBefore: isForum }),
    entry('view_info', { icon: <Info />, onClick: onGroupInfoClick }),
    entry('manage_group', { icon: <Settings />, onClick: onManageGroupClick }),
    sharing.visible && { label: sharing.label, icon: <Lock />, onClick: sharing.onToggle },
    entry('clear_history', { icon: <AutoDelete />, onClick: () => setDialog('clear') }),
    entry('leave_or_delete', {
      icon: isPrivate ? <Delete size={18} /> : <LogOut size={18} />,
      destructive: true,
      separatorBefore: true,
      // The same option has two meanings: a private chat is deleted, any other chat is left.
      onClick: () => setDialog(isPrivate ? 'delete' : 'leave'),
    }),
  ];

  // `isBot` is false if the user is missing or not loaded.
  const question = { chat, isBot: user?.type._ === 'userTypeBot', onClose: () => setDialog(null) };
  return (
    <>
      <BasicMenu
        className={styles.menuButton}
        icon={<MoreVertical />}
        menuItems={entries.filter((item) => item !== false)}
      />
      {dialog === 'topic' && <CreateTopicDialog chatId={chat.id} onClose={question.onClose} />}
      {dialog === 'clear' && <ClearHistory {...question} />}
      {dialog === 'delete' && <DeletePrivateChatDialog chat={chat} onClose={question.onClose} />}
      {dialog === 'leave' && <LeaveGroupView chat={chat} onClose={question.onClose} />}
    </>
  );
}

function useMenuOptions(chat: Td.chat): ChatRibbonMenuOption[] {
  // Converted to a number because it is later compared with the numeric chat id by `===`, which a
  // string would never equal.
  const myId = useUserStore((state) => Number(state.user_id));
  const { status, loading } = useOwnChatStatus(chat);
  // No options until the status is known. With a null status, an administrator would briefly get
  // the menu of an ordinary member, without "Manage group".
  return loading ? [] : chatRibbonMenuOptions(chat, status, myId);
}

function useMuteItem(chat: Td.chat): Partial<BasicMenuItem> {
  const report = useFailureReport();
  // `use_default_mute_for: false` makes the chat's own duration count instead of the default for
  // its kind of chat. That is why 0 unmutes it even where the default is muted.
  const muteFor = (seconds: number) =>
    invokeSetChatNotificationSettings(chat.id, { use_default_mute_for: false, mute_for: seconds }).catch(
      report('Failed to set mute duration:', "Couldn't change the notifications"),
    );
  const disableSound = () =>
    invokeSetChatNotificationSettings(chat.id, { use_default_sound: false, sound_id: '0' }).catch(
      report('Failed to disable sound:', "Couldn't change the notifications"),
    );

  // A muted chat gets a single action in place of the submenu, so its duration cannot be changed
  // without unmuting first.
  if (isChatMuted(chat)) return { label: 'Unmute', icon: <NotificationOn />, onClick: () => muteFor(0) };
  return {
    icon: <NotificationOff />,
    children: [
      { label: 'Disable sound', onClick: disableSound },
      ...MUTE_DURATIONS.map(({ seconds, ...item }) => ({ ...item, onClick: () => muteFor(seconds) })),
    ],
  };
}
