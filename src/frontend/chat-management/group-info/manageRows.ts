/*
 * Describes the management view's rows as data: which setting a row opens, when it is shown, and
 * how its current value is summarized. The functions take the group as read so far and keep no
 * state, so evaluating them again after a read or a change is enough to update the rows. Values
 * that depend on a separate read return a placeholder until it has arrived, which keeps "not known
 * yet" apart from "off" or zero.
 */
import { isProductionChannel } from '../../foundation/config';
import { usernameOf } from '../../foundation/format';
import {
  Edit,
  type IconComponent,
  Info,
  Link,
  Lock,
  LogOut,
  Message,
  Settings,
  Topic,
  User,
  Users,
} from '../../foundation/icons';
import { isChannelChat } from '../../telegram/data';
import { PUBLIC_LINK_PREFIX, type ShownGroup } from '../group-data';
import { type GroupSettingsViewKey, permissionsCountLabel, reactionChoiceOf } from '../group-settings';

/** A row of the management view: it summarizes a setting and opens its view. */
interface ManageRow {
  /**
   * The conditions decide visibility alone; a row without a value function has no summary, which
   * differs from one whose value is still unread.
   */
  view: GroupSettingsViewKey;
  label: string;
  Icon: IconComponent;
  when(group: ShownGroup): boolean;
  value?(group: ShownGroup): string | number | undefined;
  detail?(group: ShownGroup): string;
}

const UNREAD = '…';
const REACTION_MODE_LABELS = { all: 'All', some: 'Some', none: 'None' };

const isSupergroup = ({ chat }: ShownGroup) => chat.type._ === 'chatTypeSupergroup';
const isOwner = ({ capabilities }: ShownGroup) => capabilities.isOwner;

/**
 * A channel is recognized from the chat alone, so it comes before the check for unread data.
 * Undefined means unread, while null passes on as a record without a username and gives "Private".
 */
function visibility({ chat, supergroup }: ShownGroup): string {
  if (isChannelChat(chat)) return 'Channel';
  if (supergroup === undefined) return UNREAD;
  return usernameOf(supergroup ?? {}) ? 'Public' : 'Private';
}

/** The rows of each card. */
export const MANAGE_ROWS: Record<'group' | 'people', readonly ManageRow[]> = {
  group: [
    {
      view: 'groupType',
      label: 'Visibility',
      Icon: Lock,
      when: isOwner,
      value: visibility,
      // Without a username this returns the empty value itself, so the prefix never stands alone.
      detail({ supergroup }) {
        const username = usernameOf(supergroup ?? {});
        return username && PUBLIC_LINK_PREFIX + username;
      },
    },
    {
      view: 'chatHistoryForNewMembers',
      label: 'Chat History for New Members',
      Icon: Message,
      // Needs both rights, and a channel is excluded even if the viewer has them.
      when: ({ chat, capabilities }) =>
        !isChannelChat(chat) && capabilities.canChangeInfo && capabilities.canInviteUsers,
      value({ fullInfo }) {
        if (fullInfo?._ !== 'supergroupFullInfo') return UNREAD;
        return fullInfo.is_all_history_available ? 'Visible' : 'Hidden';
      },
    },
    {
      view: 'topics',
      label: 'Topics',
      Icon: Topic,
      when: (group) => isOwner(group) && !isChannelChat(group.chat),
      value({ supergroup }) {
        if (!supergroup) return UNREAD;
        return supergroup.is_forum ? 'On' : 'Off';
      },
    },
    {
      view: 'appearance',
      label: 'Appearance',
      Icon: Edit,
      // Channels pass this check too, since Telegram models them as supergroups.
      when: (group) => isSupergroup(group) && !isProductionChannel,
    },
  ],
  people: [
    {
      view: 'reactions',
      label: 'Reactions',
      Icon: Info,
      when: ({ capabilities }) => capabilities.canChangeInfo,
      // The chat may lack its reactions while it is still the host's copy, hence the check before
      // the mode is looked up.
      value: ({ chat }) =>
        chat.available_reactions
          ? REACTION_MODE_LABELS[reactionChoiceOf(chat.available_reactions).mode]
          : UNREAD,
    },
    {
      view: 'permissions',
      label: 'Permissions',
      Icon: Settings,
      // Permissions and Removed Users need the same right but opposite kinds of chat, so a viewer
      // who has it sees exactly one of the two.
      when: ({ chat, capabilities }) => capabilities.canRestrict && !isChannelChat(chat),
      value: ({ chat, supergroup }) =>
        permissionsCountLabel(chat.permissions, { isForum: supergroup?.is_forum === true }),
    },
    {
      // In a group, they are reached from its permissions, which a channel does not have.
      view: 'removedUsers',
      label: 'Removed Users',
      Icon: LogOut,
      when: ({ chat, capabilities }) => capabilities.canRestrict && isChannelChat(chat),
    },
    {
      view: 'inviteLinks',
      label: 'Invite Links',
      Icon: Link,
      when: ({ capabilities }) => capabilities.canInviteUsers,
      // Gives 1 or 0 for whether the full info carries an invite link; it is not a count of
      // further links.
      value: ({ fullInfo }) => (fullInfo ? Number(Boolean(fullInfo.invite_link)) : UNREAD),
    },
    {
      view: 'admins',
      label: 'Administrators',
      Icon: Users,
      when: () => true,
      // An empty list shows 0, because ?? replaces only a missing value.
      value: ({ administrators }) => administrators.value?.length ?? UNREAD,
    },
    {
      view: 'members',
      label: 'Members',
      Icon: User,
      when: ({ capabilities }) => capabilities.canRestrict || capabilities.canInviteUsers,
      value: ({ memberCount }) => memberCount,
    },
    { view: 'recentActions', label: 'Recent Actions', Icon: Info, when: isSupergroup },
  ],
};
