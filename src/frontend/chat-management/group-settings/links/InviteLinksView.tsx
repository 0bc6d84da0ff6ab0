/*
 * Lists the links that lead into a chat and holds the form that creates another one. The list
 * joins the link in the group's records, the links read from Telegram for the viewer, and those
 * made while the page is open; links revoked here are then taken out. The form replaces the list
 * within the same component, so the draft and the new links outlive the switch between the two.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { usernameOf } from '../../../foundation/format';
import { Add, Copy, Delete, Info, Link } from '../../../foundation/icons';
import { useFollow } from '../../../foundation/kit';
import {
  Button,
  EmptyState,
  FieldInput,
  SegmentedControl,
  SettingsCard,
  SettingsRow,
  SwitchRow,
} from '../../../foundation/ui';
import { invokeGetChatInviteLinks } from '../../../telegram/data';
import { useTelegramAction } from '../../../telegram/dialogs';
import { publicAddress } from '../../group-data';
import { SettingsFrame } from '../frame/SettingsFrame';
import type { SettingsViewProps } from '../frame/settingsView';
import {
  BLANK_INVITE_LINK,
  createInviteLink,
  INVITE_LINK_EXPIRY_PRESETS,
  mergeInviteLinks,
  type NewInviteLink,
} from './inviteLinks';
import { LinkCard } from './LinkCard';
import { useLinkActions } from './useLinkActions';

const LINK_NAME_MAX_LENGTH = 32;
/**
 * Enforced in `toLimit` as well as set as the field's `max`, because a number input still lets a
 * larger number be typed.
 */
const MAX_MEMBER_LIMIT = 99_999;

export function InviteLinksView(props: SettingsViewProps) {
  const { group, onClose } = props;
  const { chat, viewerId } = group;
  const { copy, revoke, revoked } = useLinkActions(props);
  // The result depends on both the chat and the viewer, so the key names both. A viewer who may
  // not invite, or is not known yet, gives a null key, which stands for nothing to read.
  const own = useFollow(group.capabilities.canInviteUsers && viewerId ? `${chat.id}:${viewerId}` : null, {
    read: () => invokeGetChatInviteLinks({ chat_id: chat.id, creator_user_id: viewerId }),
  });
  // Kept here because creating a link does not repeat the read above. If a later read lists the
  // same link, `mergeInviteLinks` drops the second copy.
  const [created, setCreated] = useState<readonly Td.chatInviteLink[]>([]);
  // Held outside the form's own component, so going back to the list keeps the draft for the next
  // opening.
  const [form, setForm] = useState(BLANK_INVITE_LINK);
  const [showsForm, setShowsForm] = useState(false);

  const create = useTelegramAction(
    async () => {
      const link = await createInviteLink(chat.id, form);
      // Also when the form was closed, or another link begun, before Telegram answered.
      setCreated((links) => [...links, link]);
      // Compares the objects, not their contents, since each edit makes a new one. If `Friends` is
      // submitted and the name becomes `Team` before the answer comes, `current` is no longer
      // `form`, and the newer draft survives.
      setForm((current) => (current === form ? BLANK_INVITE_LINK : current));
    },
    {
      done: 'Invite link created',
      failed: "Couldn't create the invite link",
      scope: showsForm,
      onSuccess: () => setShowsForm(false),
    },
  );

  // Must stay below the hooks: React needs the same hooks to run whether the form or the list is
  // shown.
  if (showsForm) {
    return (
      <SettingsFrame
        title="Create New Link"
        onBack={() => setShowsForm(false)}
        onSave={create.run}
        saveLabel="Create"
        isSaving={create.busy}
        error={create.error}
      >
        <InviteLinkFields form={form} onChange={(changes) => setForm({ ...form, ...changes })} />
      </SettingsFrame>
    );
  }

  const username = usernameOf(group.supergroup ?? {});
  // Revoked links are filtered after the merge, because a link can still be present in the
  // records, the read list or `created` once it is revoked.
  const links = mergeInviteLinks(group.fullInfo?.invite_link, [
    ...(own.value?.invite_links ?? []),
    ...created,
  ]).filter((link) => !revoked.includes(link.invite_link));
  // The page counts as read only when both the records and the viewer's links have settled, so an
  // empty list is not taken for the answer too early.
  const reading = {
    isRead: group.records !== undefined && !own.loading,
    hasFailed: group.hasFailed,
    retry: group.refresh,
  };

  return (
    <SettingsFrame title="Invite Links" reading={reading} onBack={onClose}>
      {username && (
        <LinkCard label="Public link" link={publicAddress(username)}>
          <Button size="sm" variant="secondary" onClick={() => copy(publicAddress(username))}>
            Copy Public Link
          </Button>
        </LinkCard>
      )}
      {links.map(({ invite_link: link, is_primary, name }) => (
        <LinkCard
          key={link}
          label={is_primary ? 'Primary link' : name || 'Invite link'}
          link={link}
          menuItems={[
            { label: 'Copy', icon: <Copy />, onClick: () => copy(link) },
            ...(is_primary
              ? []
              : [{ label: 'Revoke', icon: <Delete />, destructive: true, onClick: () => revoke(link) }]),
          ]}
        >
          <Button size="sm" variant="secondary" onClick={() => copy(link)}>
            Copy Link
          </Button>
        </LinkCard>
      ))}
      {links.length === 0 && <EmptyState compact icon={<Link />} title="No invite links" />}
      <SettingsCard>
        <SettingsRow
          icon={<Info />}
          label="Create A New Link"
          chevron={false}
          onClick={() => setShowsForm(true)}
        >
          <Add size={18} />
        </SettingsRow>
      </SettingsCard>
    </SettingsFrame>
  );
}

/**
 * Keeps no state: each change goes up as a partial form that the parent merges. Flipping the
 * approval switch also resets the member limit, whose field is hidden while approval is on, so no
 * unseen limit stays in the draft.
 */
function InviteLinkFields({
  form,
  onChange,
}: {
  form: NewInviteLink;
  onChange(changes: Partial<NewInviteLink>): void;
}) {
  // Turns the typed text into a whole number from 0 to the maximum: '12.7' gives 12, '-5' gives 0
  // and '250000' gives 99999. Empty or unreadable text gives 0, which the field shows as blank so
  // that its placeholder appears.
  const toLimit = (text: string) => Math.min(MAX_MEMBER_LIMIT, Math.max(0, Math.trunc(Number(text)) || 0));
  return (
    <>
      <FieldInput
        fullWidth
        label="Link Name"
        placeholder="e.g. Friends, Team"
        maxLength={LINK_NAME_MAX_LENGTH}
        value={form.name}
        onChange={(event) => onChange({ name: event.target.value })}
      />
      <SettingsCard>
        <SwitchRow
          label="Request admin approval"
          checked={form.createsJoinRequest}
          onChange={(createsJoinRequest) => onChange({ createsJoinRequest, memberLimit: 0 })}
        />
      </SettingsCard>
      <SettingsCard title="Limit by time period" padded>
        <SegmentedControl
          options={INVITE_LINK_EXPIRY_PRESETS}
          value={form.expiry}
          onChange={(expiry) => onChange({ expiry })}
        />
      </SettingsCard>
      {!form.createsJoinRequest && (
        <FieldInput
          fullWidth
          type="number"
          label="Limit by number of users"
          placeholder="No limit"
          min={0}
          max={MAX_MEMBER_LIMIT}
          value={form.memberLimit || ''}
          onChange={(event) => onChange({ memberLimit: toLimit(event.target.value) })}
        />
      )}
    </>
  );
}
