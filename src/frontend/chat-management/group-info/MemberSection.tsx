/*
 * Shows the members part of a group's panel: the count, the button for adding people, the list,
 * and the menu and dialogs of one member. The list reports a member, which becomes the menu state
 * or opens the profile directly; a menu item then turns the same member into the dialog state.
 * Dialogs send their change to Telegram and afterwards patch or reread the shared group data, from
 * which the list is drawn again. Adding people runs separately, since it must first learn which of
 * the viewer's contacts are members already.
 */
import { type ReactElement, useCallback, useMemo, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import type * as Td from 'tdlib-types';
import { fullName } from '../../foundation/format';
import { Admin, Delete, Edit, Lock, TeamLead, User } from '../../foundation/icons';
import { useAsyncAction } from '../../foundation/kit';
import { whileUserStays } from '../../foundation/routes';
import { BasicMenu, ConfirmDialog, IconButton, ModalDialog, Spinner } from '../../foundation/ui';
import { invokeOrThrow, invokeSearchChatMembers } from '../../telegram/data';
import { useTelegramAction } from '../../telegram/dialogs';
import { AddMembersFlow } from '../../workspace-kit/add-members';
import { type GroupMember, removeMember, type ShownGroup, userIdOfSender } from '../group-data';
import { AdminRights, canRestrictMembersOf, hasTitles, RestrictUserDialog } from '../group-settings';
import { UserProfileContainer } from '../profile';
import { EditMemberTagView } from './EditMemberTagView';
import styles from './groupInfo.module.css';
import { MemberList } from './MemberList';

interface MemberDialog {
  kind: 'profile' | 'rights' | 'tag' | 'restriction' | 'removal';
  member: GroupMember;
}

/**
 * The member is kept as it was when the menu opened; the position is in window coordinates and is
 * not updated by scrolling.
 */
interface MemberMenu {
  member: GroupMember;
  at: { x: number; y: number };
}

interface MemberSectionProps {
  group: ShownGroup;
  scroller: HTMLElement;
  /** Called when "Message" in a profile has opened another chat, which the panel would cover. */
  onLeavePanel?: () => void;
}

/** The members of a group, with each one's menu and its dialogs. */
export function MemberSection({ group, scroller, onLeavePanel }: MemberSectionProps) {
  const [dialog, setDialog] = useState<MemberDialog | null>(null);
  const [menu, setMenu] = useState<MemberMenu | null>(null);

  // Until the administrators are read the value is undefined, which gives an empty map, so rows
  // show plain member tags at first.
  const administrators = useMemo(
    () => new Map(group.administrators.value?.map((admin) => [admin.user.id, admin])),
    [group.administrators.value],
  );
  // State setters never change identity, so both callbacks can have empty dependencies. A new
  // function on each render would defeat the memo of the rows.
  const openProfile = useCallback((member: GroupMember) => setDialog({ kind: 'profile', member }), []);
  // Anchors the menu at the row's lower right corner, measured at the moment of opening.
  const openMenu = useCallback((member: GroupMember, row: HTMLElement) => {
    const { right, bottom } = row.getBoundingClientRect();
    setMenu({ member, at: { x: right, y: bottom } });
  }, []);

  return (
    <section>
      <div className={styles.membersHead}>
        <h3>{group.memberCount} Members</h3>
        {group.capabilities.canInviteUsers && <AddMemberButton group={group} />}
      </div>
      {group.fullInfo?._ === 'supergroupFullInfo' && !group.fullInfo.can_get_members ? (
        <p className={styles.notice}>Only administrators can see who is here.</p>
      ) : (
        <MemberList
          members={group.members}
          administrators={administrators}
          scroller={scroller}
          onOpen={openProfile}
          onMenu={openMenu}
        />
      )}
      {menu &&
        // The menu's position is relative to the window; inside the panel it would be relative to the panel.
        createPortal(
          <BasicMenu
            key={menu.member.user.id}
            open
            align="end"
            anchorPoint={menu.at}
            ariaLabel={`Actions for ${fullName(menu.member.user)}`}
            menuItems={memberMenuItems(group, menu.member, setDialog)}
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

/**
 * Builds the menu from a table in which every action states its own condition, then drops those
 * that do not apply. Conditions read the current group, so an open menu changes when the
 * administrators arrive.
 */
function memberMenuItems(group: ShownGroup, member: GroupMember, onOpen: (dialog: MemberDialog) => void) {
  const { capabilities, viewerId } = group;
  const administrators = group.administrators.value;
  const isOther = member.user.id !== viewerId;
  // Has three outcomes: true, false, and undefined while the administrators are not read. The
  // restriction item below compares with false for that reason, where a plain negation would also
  // accept undefined.
  const isAdministrator = administrators?.some(({ user }) => user.id === member.user.id);
  const canRemove = isOther && capabilities.canRestrict;
  const rightsLabel = isOther && !isAdministrator ? 'Promote to admin' : 'Edit admin rights';
  const items: { kind: MemberDialog['kind']; when: boolean; label: string; icon: ReactElement }[] = [
    { kind: 'profile', when: true, label: 'View profile', icon: <User /> },
    { kind: 'rights', when: capabilities.canPromote, label: rightsLabel, icon: <Admin /> },
    {
      kind: 'tag',
      when: isOther && capabilities.canManageTags && hasTitles(group.chat),
      label: 'Edit tag',
      icon: <Edit />,
    },
    {
      kind: 'restriction',
      // Restricting removes an administrator's rights, so this waits until the administrators are known.
      when: canRemove && isAdministrator === false && canRestrictMembersOf(group.chat),
      label: 'Restrict user',
      icon: <Lock />,
    },
    { kind: 'removal', when: canRemove, label: 'Remove from chat', icon: <Delete /> },
  ];
  // An empty array makes flatMap drop the item, while a plain object is kept as one entry. Removal
  // is the last row of the table, so the separator falls between it and the rest.
  return items.flatMap(({ kind, when, ...item }) => {
    if (!when) return [];
    const isLast = kind === 'removal';
    return { ...item, destructive: isLast, separatorBefore: isLast, onClick: () => onOpen({ kind, member }) };
  });
}

/**
 * Renders the one dialog that is open. The member comes from the moment of the click, so a case
 * that needs fresher data has to take it from the group.
 */
function MemberDialogs({
  kind,
  member,
  group,
  onClose,
  onLeavePanel,
}: MemberDialog & Omit<MemberSectionProps, 'scroller'> & { onClose(): void }) {
  const { chat, members, administrators } = group;
  const { user } = member;
  // Not awaited, so a dialog can close without waiting for the new list.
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
    case 'removal':
      return <RemoveMemberDialog group={group} user={user} onClose={onClose} />;
    case 'tag':
      return (
        <EditMemberTagView
          chatId={chat.id}
          // A title that was set with an administrator's rights is newer than the row's tag.
          member={{
            user,
            tag: administrators.value?.find((admin) => admin.user.id === user.id)?.title ?? member.tag,
          }}
          onCancel={onClose}
          onSaved={(tag) => {
            // Copies just the changed row; the others keep their identity and are not redrawn. The
            // new tag shows at once, without reading the pages again.
            members.update((rows) => rows.map((row) => (row.user.id === user.id ? { ...row, tag } : row)));
            rereadAdministrators(); // an administrator's title is their tag
            onClose();
          }}
        />
      );
  }
}

/**
 * Asks before removing. A refusal makes the action fail before the row is touched, so the member
 * stays listed and the dialog stays open with the error.
 */
function RemoveMemberDialog({
  group: { chat, members },
  user,
  onClose,
}: {
  group: ShownGroup;
  user: Td.user;
  onClose(): void;
}) {
  const removal = useTelegramAction(
    async () => {
      await removeMember(chat, user);
      // Runs after Telegram has accepted the removal, and is not awaited, so that closing does not
      // depend on it.
      void members.remove(user.id);
    },
    { done: 'Member removed', failed: "Couldn't remove the member", onSuccess: onClose },
  );
  return (
    <ConfirmDialog
      isOpen
      title="Remove from chat"
      message={
        <>
          Remove <strong dir="auto">{fullName(user) || 'this member'}</strong> from{' '}
          <strong dir="auto">{chat.title}</strong>?
        </>
      }
      confirmLabel="Remove"
      confirmVariant="danger"
      isConfirming={removal.busy}
      error={removal.error}
      onClose={onClose}
      onConfirm={removal.run}
    />
  );
}

const CONTACTS_PAGE_SIZE = 200; // members; Telegram returns no more at once

/**
 * The viewer's contacts among the members, even those not loaded yet; where Telegram refuses, those read until then.
 */
async function readContactsIn({ id, type }: Td.chat): Promise<string[]> {
  // The offset matters for a supergroup, which is read in pages; the search used for other chats
  // takes none.
  const read = (offset: number) =>
    type._ === 'chatTypeSupergroup'
      ? invokeOrThrow('getSupergroupMembers', {
          supergroup_id: type.supergroup_id,
          filter: { _: 'supergroupMembersFilterContacts' },
          offset,
          limit: CONTACTS_PAGE_SIZE,
        })
      : invokeSearchChatMembers({ chat_id: id, filter: { _: 'chatMembersFilterContacts' } });
  const found: Td.chatMember[] = [];
  // With 450 contacts in a supergroup, the offsets are 0, 200 and 400, and the loop ends when 450
  // are found. An empty page ends it too, otherwise a total above what is delivered would keep it
  // running forever.
  for (;;) {
    // A failed read becomes null, which ends the loop with what earlier pages gave; if the first
    // read fails, the result is an empty list.
    const page = await read(found.length).catch(() => null);
    found.push(...(page?.members ?? []));
    if (!page?.members.length || found.length >= page.total_count) break;
  }
  return found.map(({ member_id }) => String(userIdOfSender(member_id)));
}

function AddMemberButton({ group: { chat, members } }: Pick<MemberSectionProps, 'group'>) {
  const users = useMemo(() => members.rows.map(({ user }) => user), [members.rows]);
  /** The members whom the flow must not offer; null while it is closed. */
  const [memberIds, setMemberIds] = useState<string[] | null>(null);
  // Reads the members before the flow opens, so that it starts with the complete list of ids. An
  // empty list still opens it, because an empty array is truthy; null leaves it closed.
  const opening = useAsyncAction(
    async () => {
      // Taken before the read begins, so that leaving at any time during the wait counts, and the
      // flow does not open over another page.
      const stays = whileUserStays();
      const ids = await readContactsIn(chat);
      return stays() ? ids : null;
    },
    { failed: null, onSuccess: setMemberIds },
  );
  // A ref changes at once, so a second report in the same tick sees it; state would not be updated
  // until the next render.
  const isReloadDue = useRef(false);

  /** The flow reports each user separately; reports in the same tick cause a single reload. */
  function reloadOnce() {
    if (isReloadDue.current) return;
    isReloadDue.current = true;
    // If three users are reported in one tick, the first queues the reload and the other two
    // return early. The flag is cleared before reloading, so a report that comes later gets a
    // reload of its own.
    queueMicrotask(() => {
      isReloadDue.current = false;
      void members.reload();
    });
  }

  return (
    <>
      <IconButton
        type="button"
        size="sm"
        aria-label="Add member"
        aria-busy={opening.busy}
        onClick={() => opening.run()}
      >
        {opening.busy ? <Spinner size={16} /> : <TeamLead />}
      </IconButton>
      {memberIds && (
        <AddMembersFlow
          type="chat"
          entity_id={String(chat.id)}
          existingContacts={users}
          existingMemberIds={memberIds}
          onClose={() => setMemberIds(null)}
          onUserAdded={reloadOnce}
        />
      )}
    </>
  );
}
