/*
 * Labels the default permissions of a group by section, lists the slow mode choices in seconds,
 * and counts how many permissions are on. The same label records feed the settings switches and
 * the count, so a permission added to one of them changes both.
 */
import type * as Td from 'tdlib-types';
import type { Segment } from '../../../foundation/ui';

type PermissionKey = Exclude<keyof Td.chatPermissions, '_'>;

export const MESSAGE_PERMISSION = { can_send_basic_messages: 'Send Messages' };

export const MEDIA_PERMISSIONS = {
  can_send_photos: 'Photos',
  can_send_videos: 'Video files',
  can_send_video_notes: 'Video messages',
  can_send_voice_notes: 'Voice messages',
  can_send_audios: 'Music',
  can_send_documents: 'Files',
  can_send_polls: 'Polls',
  can_send_other_messages: 'Stickers & GIFs',
  can_add_link_previews: 'Embed links',
};

export const GROUP_PERMISSIONS = {
  can_invite_users: 'Add Members',
  can_pin_messages: 'Pin Messages',
  can_change_info: 'Change Group Info',
};

export const SLOW_MODE_PRESETS: readonly Segment<number>[] = [
  { label: 'Off', value: 0 },
  { label: '10s', value: 10 },
  { label: '30s', value: 30 },
  { label: '1m', value: 60 },
  { label: '5m', value: 300 },
  { label: '15m', value: 900 },
  { label: '1h', value: 3600 },
];

/**
 * One message, three group and nine media permissions make 13. Their order has no effect on the
 * count.
 */
const COUNTED_KEYS = Object.keys({
  ...MESSAGE_PERMISSION,
  ...GROUP_PERMISSIONS,
  ...MEDIA_PERMISSIONS,
}) as PermissionKey[];

/** How many of the permissions are on, such as "9/13"; a forum has one more. */
export function permissionsCountLabel(
  permissions: Partial<Td.chatPermissions> | null | undefined,
  { isForum }: { isForum: boolean },
): string {
  // Topics exist only in forums, so a forum's total is 14.
  const keys: PermissionKey[] = isForum ? [...COUNTED_KEYS, 'can_create_topics'] : COUNTED_KEYS;
  // Missing permissions count as off: null gives "0/13".
  return `${keys.filter((key) => permissions?.[key]).length}/${keys.length}`;
}
