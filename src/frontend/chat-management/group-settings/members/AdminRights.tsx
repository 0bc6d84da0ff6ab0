import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { useAsyncAction, useFollow } from '../../../foundation/kit';
import { FieldInput, SettingsCard } from '../../../foundation/ui';
import { invokeGetChatMember } from '../../../telegram/data';
import { Switches, SwitchGroup } from '../frame/controls';
import { SettingsFrame } from '../frame/SettingsFrame';
import { readingOf } from '../frame/settingsView';
import { type AdminDraft, adminDraftOf, type Rights, saveAdminDraft } from './adminStatus';
import { UserList } from './userRows';

const ADMIN_RIGHT_ITEMS = {
  can_change_info: 'Change group info',
  can_delete_messages: 'Delete messages',
  can_restrict_members: 'Ban users',
  can_invite_users: 'Add members',
  can_pin_messages: 'Pin messages',
};
const STORY_RIGHT_ITEMS = {
  can_post_stories: 'Post stories',
  can_edit_stories: 'Edit stories of others',
  can_delete_stories: 'Delete stories of others',
};
const FURTHER_RIGHT_ITEMS = {
  can_manage_video_chats: 'Manage video chats',
  can_manage_tags: 'Edit member tags',
};

interface AdminRightsProps {
  chat: Td.chat;
  user: Td.user;
  /** The rights were saved; `onCancel` follows. */
  onSave(): void;
  onCancel(): void;
}

/** The dialog that promotes a member, or edits the rights and title of an administrator or the creator. */
export function AdminRights(props: AdminRightsProps) {
  return <AdminRightsEditor key={`${props.chat.id}:${props.user.id}`} {...props} />;
}

function AdminRightsEditor({ chat, user, onSave, onCancel }: AdminRightsProps) {
  const read = useFollow(user.id, { read: () => invokeGetChatMember(chat, user.id) });
  const member = read.value;
  const [edited, setEdited] = useState<AdminDraft>();
  const draft = edited ?? (member && adminDraftOf(member));

  const save = useAsyncAction(() => member && draft && saveAdminDraft(chat, user.id, member, draft), {
    onSuccess() {
      onSave();
      onCancel();
    },
  });

  return (
    <SettingsFrame
      title="Add Administrator"
      tall
      reading={readingOf(read)}
      onBack={onCancel}
      onSave={save.run}
      isSaving={save.busy}
      error={save.error}
    >
      <UserList users={[user]} avatarSize={48} />
      {draft && (
        <AddAdministratorView
          draft={draft}
          isCreator={member?.status._ === 'chatMemberStatusCreator'}
          onChange={setEdited}
        />
      )}
    </SettingsFrame>
  );
}

function AddAdministratorView({
  draft,
  isCreator,
  onChange,
}: {
  draft: AdminDraft;
  isCreator: boolean;
  onChange(draft: AdminDraft): void;
}) {
  const { rights, title } = draft;
  const switches = {
    values: rights,
    disabled: isCreator,
    onChange: (changes: Rights) => onChange({ title, rights: { ...rights, ...changes } }),
  };
  return (
    <>
      <SettingsCard
        title="What can this admin do?"
        footnote={!rights.can_promote_members && 'This admin will not be able to add new admins.'}
      >
        <Switches {...switches} labels={ADMIN_RIGHT_ITEMS} />
        <SwitchGroup
          {...switches}
          labels={STORY_RIGHT_ITEMS}
          label="Manage stories"
          onWhen="every"
          startsOpen
        />
        <Switches {...switches} labels={FURTHER_RIGHT_ITEMS} />
        <Switches {...switches} labels={{ is_anonymous: 'Remain anonymous' }} disabled={false} />
        <Switches {...switches} labels={{ can_promote_members: 'Add new admins' }} />
      </SettingsCard>
      <FieldInput
        fullWidth
        label="Custom title"
        placeholder="admin"
        hint="A title that members will see instead of 'admin'."
        value={title}
        onChange={(event) => onChange({ rights, title: event.target.value })}
      />
    </>
  );
}
