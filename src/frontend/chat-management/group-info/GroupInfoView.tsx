/*
 * Shows a group's picture, description, public link, shared media and members, with buttons for
 * what the user may do. It changes only the mute setting itself; managing, leaving and the menu's
 * options are passed up as callbacks, the last two as a dialog key. Records and capabilities load
 * separately, so each has its own placeholder, and the members wait until the scrolling element
 * exists.
 */
import { type ReactNode, useEffect, useState } from 'react';
import type * as Td from 'tdlib-types';
import { formatCount, usernameOf } from '../../foundation/format';
import {
  AutoDelete,
  Delete,
  Folder,
  Info,
  Link,
  LogOut,
  Message,
  MoreVertical,
  Notification,
  NotificationOff,
  Settings,
} from '../../foundation/icons';
import {
  Awaited,
  BasicMenu,
  Button,
  ExternalLink,
  IconButton,
  SettingsCard,
  Skeleton,
} from '../../foundation/ui';
import { useFailureReport } from '../../telegram/content';
import { setChatMuted } from '../../telegram/data';
import { PUBLIC_LINK_PREFIX, publicAddress, type ShownGroup } from '../group-data';
import { CollapsibleText, Panel, PanelButtons, PanelHead, PanelInfoRow, SharedMediaSection } from '../panel';
import type { GroupDialogKey } from './GroupDialogs';
import { GroupPhoto } from './GroupPhoto';
import styles from './groupInfo.module.css';

/** Longer descriptions start collapsed. */
const DESCRIPTION_COLLAPSE_CHARS = 60;

/**
 * Holds only the looks. The label and whether an option is enabled come from the capabilities, and
 * the option's id serves both as the key here and as the key of the dialog it opens.
 */
const MENU_LOOKS = {
  auto_delete: { icon: <AutoDelete /> },
  add_to_folder: { icon: <Folder /> },
  leave_group: { icon: <LogOut />, destructive: true, separatorBefore: true },
  delete_group: { icon: <Delete />, destructive: true, separatorBefore: true },
};

interface GroupInfoViewProps {
  group: ShownGroup;
  /** Whether the user has just left its management. */
  followsForm: boolean;
  /** Undefined without access to the chat. */
  onMessageClick?: () => void;
  onOpenManage(): void;
  onOpenDialog(dialog: GroupDialogKey): void;
  onClose?: () => void;
  /** Renders the members, which scroll with the rest of the panel. */
  renderMembers(scroller: HTMLElement): ReactNode;
}

export function GroupInfoView({
  group,
  followsForm,
  onMessageClick,
  onOpenManage,
  onOpenDialog,
  onClose,
  renderMembers,
}: GroupInfoViewProps) {
  const { chat, capabilities, memberCount } = group;
  // State and not a ref, because setting it renders again: on the first render there is no element
  // yet, and `renderMembers` needs one.
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null);
  // Empty until the full info has arrived. The placeholder below also ends when a read has failed,
  // so that a text that did load is shown instead of waiting for the rest.
  const description = group.fullInfo?.description ?? '';
  const username = usernameOf(group.supergroup ?? {});
  // Until the powers are known, placeholders take the place of the menu and of "Manage", since an
  // empty list of options does not yet mean that there are none.
  const arePowersLoading = capabilities.status === 'loading';
  const menuItems = capabilities.menuOptions.map(({ id, label, enabled }) => ({
    ...MENU_LOOKS[id],
    label,
    disabled: !enabled,
    onClick: () => onOpenDialog(id),
  }));

  const actions = (
    <>
      <MuteButton chat={chat} />
      {arePowersLoading ? (
        <span className={styles.menuPlaceholder} />
      ) : (
        menuItems.length > 0 && <BasicMenu icon={<MoreVertical />} menuItems={menuItems} />
      )}
    </>
  );

  return (
    <Panel
      tall
      name={chat.title}
      actions={actions}
      onClose={onClose}
      bodyRef={setScroller}
      followsForm={followsForm}
    >
      <PanelHead picture={<GroupPhoto chat={chat} />} name={chat.title}>
        {memberCount !== undefined && formatCount(memberCount, 'member')}
      </PanelHead>
      <Awaited isLoading={!group.records && !group.hasFailed}>
        {(description || username) && (
          <SettingsCard>
            {description && (
              <PanelInfoRow icon={<Info size={18} />}>
                <CollapsibleText isLong={description.length > DESCRIPTION_COLLAPSE_CHARS}>
                  {linkifyDescription(description)}
                </CollapsibleText>
              </PanelInfoRow>
            )}
            {username && (
              <PanelInfoRow icon={<Link size={18} />}>
                <ExternalLink href={publicAddress(username)}>{PUBLIC_LINK_PREFIX + username}</ExternalLink>
              </PanelInfoRow>
            )}
          </SettingsCard>
        )}
      </Awaited>
      <PanelButtons>
        {onMessageClick && (
          <Button icon={<Message />} onClick={() => onMessageClick()}>
            Message
          </Button>
        )}
        {arePowersLoading && <Skeleton height={40} />}
        {capabilities.canManage && (
          <Button variant="secondary" icon={<Settings />} onClick={onOpenManage}>
            Manage
          </Button>
        )}
        <Button
          variant="secondary"
          className={styles.leave}
          icon={<LogOut />}
          onClick={() => onOpenDialog('leave_group')}
        >
          Leave
        </Button>
      </PanelButtons>
      <SharedMediaSection chatId={chat.id} chatName={chat.title} disableOutsideClose />
      {scroller && renderMembers(scroller)}
    </Panel>
  );
}

/** Changes at once, reverts if Telegram refuses, and follows the chat's setting. */
function MuteButton({ chat }: { chat: Td.chat }) {
  const report = useFailureReport();
  // Any remaining mute time counts as muted; a chat without notification settings counts as not
  // muted.
  const isChatMuted = (chat.notification_settings?.mute_for ?? 0) > 0;
  const [isMuted, setMuted] = useState(isChatMuted);
  // Runs only when the chat's own setting flips, so another update of the chat does not undo a
  // click that Telegram has yet to confirm.
  useEffect(() => setMuted(isChatMuted), [isChatMuted]);

  function toggle() {
    setMuted(!isMuted);
    // `isMuted` is still the value from the render that was clicked, so this sends its opposite,
    // and the failure branch puts back exactly what was shown before the click.
    setChatMuted(chat.id, !isMuted).catch((error) => {
      setMuted(isMuted);
      report('[GroupInfo] setChatNotificationSettings error:', "Couldn't change the notifications")(error);
    });
  }

  const label = isMuted ? 'Unmute' : 'Mute';
  return (
    <IconButton type="button" size="sm" aria-label={label} onClick={toggle}>
      {isMuted ? <NotificationOff size={18} /> : <Notification size={18} />}
    </IconButton>
  );
}

/** Final punctuation belongs to the sentence; so does a closing bracket that was not opened in the URL. */
const WEB_ADDRESS = /(https?:\/\/(?:\([^\s()]*\)|[^\s()])*(?:\([^\s()]*\)|[^\s().,;:!?'"\]…]))/;

/** Turns the web addresses in a text into links. */
export function linkifyDescription(text: string): ReactNode[] {
  return text.split(WEB_ADDRESS).map((piece, place) =>
    place % 2 === 1 ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: the pieces have no identity but their place
      <ExternalLink key={place} href={piece}>
        {piece}
      </ExternalLink>
    ) : (
      piece
    ),
  );
}
