import type * as Td from 'tdlib-types';
import { parseRecord } from '../../../shared/records';

const PERMISSION_OF_RIGHT = {
  canSendBasic: 'can_send_basic_messages',
  canSendPhotos: 'can_send_photos',
  canSendVideos: 'can_send_videos',
  canSendAudios: 'can_send_audios',
  canSendDocuments: 'can_send_documents',
  canSendOther: 'can_send_other_messages',
  canSendPolls: 'can_send_polls',
} as const satisfies Record<string, keyof Td.chatPermissions>;

export type SendRight = keyof typeof PERMISSION_OF_RIGHT;

/** What the user may send in one chat. */
export type SendRights = Readonly<Record<SendRight, boolean>>;

function rightsWhere(isGranted: (right: SendRight) => boolean): SendRights {
  const rights = Object.keys(PERMISSION_OF_RIGHT) as SendRight[];
  return Object.fromEntries(rights.map((right) => [right, isGranted(right)])) as SendRights;
}

export const ALL_SEND_RIGHTS = rightsWhere(() => true);
export const NO_SEND_RIGHTS = rightsWhere(() => false);

type Permissions = Partial<Td.chatPermissions> | null | undefined;

function sendRightsFromPermissions(permissions: Permissions): SendRights {
  return rightsWhere((right) => Boolean(permissions?.[PERMISSION_OF_RIGHT[right]]));
}

function intersectSendRights(first: SendRights, second: SendRights): SendRights {
  return rightsWhere((right) => first[right] && second[right]);
}

type ChatWithRights = { type?: Td.ChatType; permissions?: Permissions } | null | undefined;

/** `status` is the user's own in the group: undefined while it loads, null if there is none. */
export function effectiveSendRights(
  chat: ChatWithRights,
  status: Td.ChatMemberStatus | null | undefined,
): SendRights {
  const isGroup = chat?.type?._ === 'chatTypeBasicGroup' || chat?.type?._ === 'chatTypeSupergroup';
  if (!isGroup || status === undefined) return ALL_SEND_RIGHTS;

  const chatRights = sendRightsFromPermissions(chat.permissions);
  switch (status?._) {
    case 'chatMemberStatusCreator':
    case 'chatMemberStatusAdministrator':
      return ALL_SEND_RIGHTS;
    case 'chatMemberStatusRestricted':
      return status.is_member
        ? intersectSendRights(chatRights, sendRightsFromPermissions(status.permissions))
        : NO_SEND_RIGHTS;
    case 'chatMemberStatusBanned':
    case 'chatMemberStatusLeft':
      return NO_SEND_RIGHTS;
    default:
      return chatRights;
  }
}

/** Whether the user may write anything there, with their status as above. */
export function mayWrite(chat: ChatWithRights, status: Td.ChatMemberStatus | null | undefined): boolean {
  if (chat?.type?._ !== 'chatTypeSupergroup' || !chat.type.is_channel)
    return effectiveSendRights(chat, status).canSendBasic;
  if (status?._ === 'chatMemberStatusAdministrator') return status.rights.can_post_messages;
  return status?._ === 'chatMemberStatusCreator';
}

export interface PollCreationCapability {
  /** Whether the poll option is shown at all. */
  visible: boolean;
  canCreate: boolean;
  /** The poll must be anonymous. */
  forceAnonymous: boolean;
  /** Why no poll can be created. */
  disabledReason?: string;
}

/** `partnerAllowsPolls` concerns private chats, and is undefined while it loads. */
export function pollCreationCapability(
  chat: ChatWithRights,
  rights: SendRights,
  partnerAllowsPolls?: boolean,
): PollCreationCapability {
  const offered = (canCreate: boolean | undefined, disabledReason: string, forceAnonymous = false) => ({
    visible: true,
    canCreate: canCreate === true,
    forceAnonymous,
    ...(canCreate === false && { disabledReason }),
  });
  const type = chat?.type;
  switch (type?._) {
    case 'chatTypePrivate':
      return offered(partnerAllowsPolls, 'Polls can be sent in groups, channels, bots and Saved Messages');
    case 'chatTypeSecret':
      return offered(false, "Polls can't be sent in secret chats");
    case 'chatTypeBasicGroup':
    case 'chatTypeSupergroup': {
      const isChannel = type._ === 'chatTypeSupergroup' && type.is_channel;
      return offered(rights.canSendPolls, "Sending polls isn't allowed in this chat", isChannel);
    }
    default:
      return { visible: false, canCreate: false, forceAnonymous: false };
  }
}

/** Seconds until the user may write again, from the stored full info of a supergroup. */
export function slowModeDelayExpiresIn(fullInfoJson: string | null | undefined): number {
  const seconds = parseRecord(fullInfoJson)?.slow_mode_delay_expires_in;
  return typeof seconds === 'number' ? seconds : 0;
}
