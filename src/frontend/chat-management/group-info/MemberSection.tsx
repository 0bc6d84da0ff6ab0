import { useCallback, useMemo, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import type * as Td from 'tdlib-types';
import { fullName } from '../../foundation/format';
import { Admin, Delete, Edit, Lock, TeamLead, User } from '../../foundation/icons';
import { BasicMenu, IconButton, ModalDialog } from '../../foundation/ui';
import { invokeSetChatMemberStatus, lookupUser } from '../../telegram/data';
import { AddMembersFlow } from '../../workspace-kit/add-members';
import type { GroupMember } from '../group-data';
import { AdminRights, RestrictUserDialog } from '../group-settings';
import { useFailureReport } from '../panel';
import { UserProfileContainer } from '../profile';
import { EditMemberTagView } from './EditMemberTagView';
import styles from './groupInfo.module.css';
import { MemberList } from './MemberList';
import type { ShownGroup } from './shownGroup';

interface MemberDialog {
  kind: 'profile' | 'rights' | 'tag' | 'restriction';
  member: GroupMember;
}

interface MemberMenu {
  member: GroupMember;
  at: { x: number; y: number };
}

interface MemberSectionProps {
  group: ShownGroup;
  scroller: HTMLElement;
  /** A profile's "Message" has opened another chat, which the panel would cover. */
  onLeavePanel?: () => void;
}

/** The members of a group, with the menu of each and the dialogs that it leads to. */
export function MemberSection({ group, scroller, onLeavePanel }: MemberSectionProps) {
  const { chat, members, capabilities, viewerId } = group;
  const report = useFailureReport();
  const [dialog, setDialog] = useState<MemberDialog | null>(null);
  const [menu, setMenu] = useState<MemberMenu | null>(null);
  // The menu whose "Remove from chat" waits for Telegram's answer; it stays open until then.
  const [removal, setRemoval] = useState<MemberMenu | null>(null);

  const administrators = useMemo(
    () => new Map(group.administrators.value?.map((admin) => [admin.user_id, admin])),
    [group.administrators.value],
  );
  const openProfile = useCallback((member: GroupMember) => setDialog({ kind: 'profile', member }), []);
  const openMenu = useCallback((member: GroupMember, row: HTMLElement) => {
    const { right, bottom } = row.getBoundingClientRect();
    setMenu({ member, at: { x: right, y: bottom } });
  }, []);

  async function remove(from: MemberMenu) {
    const userId = from.member.user.id;
    setRemoval(from);
    await invokeSetChatMemberStatus(chat, userId, { _: 'chatMemberStatusLeft' }).then(
      () => members.drop(userId),
      report('[GroupInfo] remove member error:', "Couldn't remove the member"),
    );
    setRemoval(null);
  }

  function menuItems(from: MemberMenu) {
    const { member } = from;
    const isOther = member.user.id !== viewerId;
    const canRestrict = isOther && capabilities.canRestrict;
    const open = (kind: MemberDialog['kind']) => () => setDialog({ kind, member });
    const rightsLabel =
      isOther && !administrators.has(member.user.id) ? 'Promote to admin' : 'Edit admin rights';
    return [
      { when: true, label: 'View profile', icon: <User />, onClick: open('profile') },
      { when: capabilities.canPromote, label: rightsLabel, icon: <Admin />, onClick: open('rights') },
      {
        when: isOther && capabilities.canManageTags,
        label: 'Edit tag',
        icon: <Edit />,
        onClick: open('tag'),
      },
      { when: canRestrict, label: 'Restrict user', icon: <Lock />, onClick: open('restriction') },
      {
        when: canRestrict,
        label: 'Remove from chat',
        icon: <Delete />,
        destructive: true,
        separatorBefore: true,
        onClick: () => void remove(from),
      },
    ].flatMap(({ when, ...item }) => (when ? { ...item, disabled: from === removal } : []));
  }

  const shownMenu = menu ?? removal;
  return (
    <section>
      <div className={styles.membersHead}>
        <h3>{group.memberCount} Members</h3>
        {capabilities.canInviteUsers && <AddMemberButton group={group} />}
      </div>
      <MemberList
        members={members}
        administrators={administrators}
        scroller={scroller}
        onOpen={openProfile}
        onMenu={openMenu}
      />
      {shownMenu &&
        // The point is the window's; inside the panel it would be measured from the panel's corner.
        createPortal(
          <BasicMenu
            key={shownMenu.member.user.id}
            open
            align="end"
            anchorPoint={shownMenu.at}
            menuItems={menuItems(shownMenu)}
            onOpenChange={(isOpen) => isOpen || setMenu(null)}
          />,
          document.body,
        )}
      {dialog && (
        <MemberDialogs
          {...dialog}
          group={group}
          onClose={() => setDialog(null)}
          onLeavePanel={onLeavePanel}
        />
      )}
    </section>
  );
}

const titleOf = (administrators: readonly Td.chatAdministrator[] | undefined, userId: number) =>
  administrators?.find(({ user_id }) => user_id === userId)?.custom_title;

function MemberDialogs({
  kind,
  member,
  group,
  onClose,
  onLeavePanel,
}: MemberDialog & Omit<MemberSectionProps, 'scroller'> & { onClose(): void }) {
  const { chat, members, administrators } = group;
  const { user } = member;
  const rereadAdministrators = () => void administrators.refresh();

  switch (kind) {
    case 'profile':
      return (
        <ModalDialog isOpen title="User profile" onClose={onClose}>
          <UserProfileContainer user={user} onClose={onClose} onMessageClick={onLeavePanel} />
        </ModalDialog>
      );
    case 'rights':
      return <AdminRights chat={chat} user={user} onSave={rereadAdministrators} onCancel={onClose} />;
    case 'restriction':
      return <RestrictUserDialog chat={chat} user={user} onSaved={onClose} onCancel={onClose} />;
    case 'tag':
      return (
        <EditMemberTagView
          chatId={chat.id}
          // A title that was given with an administrator's rights is newer than the tag of the row.
          member={{ user, tag: titleOf(administrators.value, user.id) ?? member.tag }}
          onCancel={onClose}
          onSaved={(tag) => {
            members.update((rows) => rows.map((row) => (row.user.id === user.id ? { ...row, tag } : row)));
            rereadAdministrators(); // an administrator's title is their tag
            onClose();
          }}
        />
      );
  }
}

function AddMemberButton({ group: { chat, members } }: Pick<MemberSectionProps, 'group'>) {
  const users = useMemo(() => members.rows.map(({ user }) => user), [members.rows]);
  const isReloadDue = useRef(false);
  const report = useFailureReport();

  /** The flow reports each user; those of one turn share a reload. */
  function reloadOnce() {
    if (isReloadDue.current) return;
    isReloadDue.current = true;
    queueMicrotask(() => {
      isReloadDue.current = false;
      void members.reload();
    });
  }

  /** The flow closes whatever Telegram has answered, so a refusal would pass for a success. */
  async function tellRefusal(userId: string, error: unknown) {
    const user = await lookupUser(Number(userId)).catch(() => null); // the refusal is told without the name
    report('[GroupInfo] addChatMember error:', `Couldn't add ${fullName(user ?? {}) || 'the member'}`)(error);
  }

  return (
    <AddMembersFlow
      type="chat"
      entity_id={String(chat.id)}
      existingContacts={users}
      onUserAdded={reloadOnce}
      onUserAddError={(userId, error) => void tellRefusal(userId, error)}
    >
      <IconButton type="button" size="sm" aria-label="Add member">
        <TeamLead size={18} />
      </IconButton>
    </AddMembersFlow>
  );
}
