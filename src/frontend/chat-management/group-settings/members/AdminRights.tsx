/*
 * Shows the dialog in which a member's administrator rights and title are edited. It reads the
 * member and the viewer's own status, derives the rights held from both, and lays the user's edits
 * over them. The switches report single changes upwards, where they are merged, and saving passes
 * the member, the edits and the viewer's status to `saveAdminEdits`. The caller is then told to
 * reload and to close.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { useFollow } from '../../../foundation/kit';
import { useUserStore } from '../../../foundation/stores';
import { Alert, FieldInput, SettingsCard } from '../../../foundation/ui';
import { invokeGetChatMember, useOwnChatStatus } from '../../../telegram/data';
import { useTelegramAction } from '../../../telegram/dialogs';
import { describeStanding, MEMBER_TAG_MAX_LENGTH, standingOf } from '../../group-data';
import { Switches, SwitchGroup } from '../frame/controls';
import { SettingsFrame } from '../frame/SettingsFrame';
import { readingOf } from '../frame/settingsView';
import {
  type AdminDraft,
  type AdminEdits,
  adminDraftOf,
  hasFixedRights,
  hasTitles,
  isRightLocked,
  type Right,
  type Rights,
  rightLabels,
  saveAdminEdits,
} from './adminStatus';
import { UserList } from './userRows';

interface AdminRightsProps {
  chat: Td.chat;
  user: Td.user;
  /** Called when the rights were saved; `onCancel` is called next. */
  onSave(): void;
  onCancel(): void;
}

/** The dialog that promotes a member, or edits the rights and title of an administrator or the creator. */
export function AdminRights(props: AdminRightsProps) {
  // The key remounts the editor for another chat or user; without it, edits made for one member
  // would carry over to the next.
  return <AdminRightsEditor key={`${props.chat.id}:${props.user.id}`} {...props} />;
}

function AdminRightsEditor({ chat, user, onSave, onCancel }: AdminRightsProps) {
  const read = useFollow(user.id, { read: () => invokeGetChatMember(chat, user.id) });
  const member = read.value;
  const own = useOwnChatStatus(
    chat,
    useUserStore((state) => state.user?.id),
  );
  // Holds just what was touched. With `can_pin_messages` held and `can_delete_messages` switched
  // on, the edits contain only the latter, while the draft shows both. A title cleared to '' stays
  // cleared, because `??` falls back to the held title for null or undefined alone.
  const [edits, setEdits] = useState<AdminEdits>({});
  const standing = member && standingOf(member.status);
  // Someone who has left or was banned gets a notice in place of the switches, and Save is
  // disabled.
  const isGone = standing === 'left' || standing === 'banned';
  // Stays undefined until both the member and the viewer's own status are known. The frame's
  // `isRead` follows it, so the page does not count as read with half of the data.
  const held = member && !own.loading ? adminDraftOf(chat, member, own.status) : undefined;

  const save = useTelegramAction(() => member && saveAdminEdits(chat, user, member, edits, own.status), {
    done: 'Administrator rights saved',
    failed: "Couldn't save the administrator rights",
    // Saving comes before closing: `onCancel` may unmount this dialog, so the caller hears of the
    // new rights first.
    onSuccess() {
      onSave();
      onCancel();
    },
  });

  return (
    <SettingsFrame
      title="Add Administrator"
      tall
      reading={{ ...readingOf(read), isRead: held !== undefined }}
      canSave={!isGone}
      onBack={onCancel}
      onSave={save.run}
      isSaving={save.busy}
      error={save.error}
    >
      <UserList users={[user]} avatarSize={48} />
      {standing && isGone && <Alert>{describeStanding(user, standing)}</Alert>}
      {member && held && !isGone && (
        <AddAdministratorView
          chat={chat}
          draft={{ rights: { ...held.rights, ...edits.rights }, title: edits.title ?? held.title }}
          isLocked={(right) => isRightLocked(chat, right, member, own.status)}
          onChange={({ title = edits.title, rights }) =>
            setEdits({ title, rights: { ...edits.rights, ...rights } })
          }
        />
      )}
    </SettingsFrame>
  );
}

/**
 * A controlled form: it shows the merged draft and sends back changes alone, leaving the merge to
 * the editor.
 */
function AddAdministratorView({
  chat,
  draft,
  isLocked,
  onChange,
}: {
  chat: Td.chat;
  draft: AdminDraft;
  isLocked(right: Right): boolean;
  onChange(edits: AdminEdits): void;
}) {
  const { rights, title } = draft;
  const switches = {
    values: rights,
    isLocked,
    // The title is left out, so the editor keeps the one already edited; in the same way, a title
    // change leaves the edited rights alone.
    onChange: (changes: Rights) => onChange({ rights: changes }),
  };
  // Computed ahead of the markup because the story group is left out entirely when the chat has no
  // such rights.
  const storyLabels = rightLabels(chat, 'stories');
  return (
    <>
      {hasFixedRights(chat) && (
        <Alert severity="info">In a basic group, all administrators have the same rights.</Alert>
      )}
      <SettingsCard
        title="What can this admin do?"
        footnote={!rights.can_promote_members && 'This admin will not be able to add new admins.'}
      >
        <Switches {...switches} labels={rightLabels(chat, 'general')} />
        {Object.keys(storyLabels).length > 0 && (
          <SwitchGroup {...switches} labels={storyLabels} label="Manage stories" onWhen="every" startsOpen />
        )}
        <Switches {...switches} labels={rightLabels(chat, 'further')} />
        <Switches {...switches} labels={rightLabels(chat, 'personal')} />
        <Switches {...switches} labels={rightLabels(chat, 'promotion')} />
      </SettingsCard>
      {hasTitles(chat) && (
        <FieldInput
          fullWidth
          label="Custom title"
          placeholder="admin"
          hint="A title that members will see instead of 'admin'."
          maxLength={MEMBER_TAG_MAX_LENGTH}
          value={title}
          onChange={(event) => onChange({ title: event.target.value })}
        />
      )}
    </>
  );
}
