/*
 * Holds the draft of a new invite link, its expiry choices, and the steps that turn a draft into a
 * Telegram request and several link sources into one list.
 */
import type * as Td from 'tdlib-types';
import { DAY_SECONDS } from '../../../../shared/time-units';
import type { Segment } from '../../../foundation/ui';
import { invokeCreateChatInviteLink, toTelegramTime } from '../../../telegram/data';

export const INVITE_LINK_EXPIRY_PRESETS: readonly Segment<number>[] = [
  { label: '1 hour', value: 3600 },
  { label: '1 day', value: DAY_SECONDS },
  { label: '1 week', value: 604_800 },
  { label: 'Never', value: 0 },
];

export interface NewInviteLink {
  name: string;
  createsJoinRequest: boolean;
  /** Seconds from the link's creation; 0 for never. */
  expiry: number;
  /** 0 for no limit. */
  memberLimit: number;
}

export const BLANK_INVITE_LINK: NewInviteLink = {
  name: '',
  createsJoinRequest: false,
  expiry: 0,
  memberLimit: 0,
};

/**
 * An `expiry` of 0 is sent as it is, without asking for the time. Otherwise it is added to the
 * current Telegram time: 3600 at 1700000000 gives 1700003600. Telegram does not accept a member
 * limit together with join requests, so the limit becomes 0 there.
 */
export async function createInviteLink(chatId: number, link: NewInviteLink): Promise<Td.chatInviteLink> {
  return invokeCreateChatInviteLink({
    chat_id: chatId,
    name: link.name,
    expiration_date: link.expiry && (await toTelegramTime()) + link.expiry,
    member_limit: link.createsJoinRequest ? 0 : link.memberLimit,
    creates_join_request: link.createsJoinRequest,
  });
}

/** The links without duplicates; the group's current link comes first unless a primary link is listed. */
export function mergeInviteLinks(
  current: Td.chatInviteLink | null | undefined,
  listed: readonly Td.chatInviteLink[],
): Td.chatInviteLink[] {
  // The first copy of an address wins. With current A and listed B, B, neither primary, the result
  // is A, B.
  const links = current && !listed.some((link) => link.is_primary) ? [current, ...listed] : listed;
  return links.filter(
    (link, index) => links.findIndex((other) => other.invite_link === link.invite_link) === index,
  );
}
