import { invokeOrThrow, workflow } from '../../../telegram/data';
import { loadPremiumOption } from '../../../telegram/preferences';
import { isUneditable, type Rules } from './privacyRules';
import { readFlag } from './requests';

const PAID_MESSAGE_STAR_COUNT_MAX_FALLBACK = 10_000;

type MessagesPrivacyChoice = 'everybody' | 'contacts' | 'charge';

/** Who may start a chat with the user. */
export interface MessagesPrivacyState {
  choice: MessagesPrivacyChoice;
  /** Per message; 0 unless messages are charged for. */
  starCount: number;
  starMax: number;
  /** The choices that Telegram allows for this account. */
  eligibility: Record<MessagesPrivacyChoice, boolean>;
}

export async function readMessagesPrivacy(): Promise<MessagesPrivacyState> {
  const [settings, contacts, charge, starMax] = await Promise.all([
    invokeOrThrow('getNewChatPrivacySettings'),
    readFlag('can_set_new_chat_privacy_settings'),
    readFlag('can_enable_paid_messages'),
    loadPremiumOption('paid_message_star_count_max'),
  ]);
  const starCount = settings.incoming_paid_message_star_count;
  const unpaidChoice = settings.allow_new_chats_from_unknown_users ? 'everybody' : 'contacts';
  return {
    choice: starCount > 0 ? 'charge' : unpaidChoice,
    starCount,
    starMax: starMax ?? PAID_MESSAGE_STAR_COUNT_MAX_FALLBACK,
    eligibility: { everybody: true, contacts, charge },
  };
}

export const messagesPrivacySummary = ({ choice, starCount }: MessagesPrivacyState) =>
  ({ everybody: 'Everybody', contacts: 'My Contacts & Premium', charge: `⭐ ${starCount}` })[choice];

/** While everybody may write, Telegram's list of users who write for free is not changed. */
export function saveMessagesPrivacy(
  { choice, starCount }: MessagesPrivacyState,
  allowedUserIds: number[],
  stored: Rules,
) {
  const allowed =
    allowedUserIds.length > 0
      ? [{ _: 'userPrivacySettingRuleAllowUsers', user_ids: allowedUserIds } as const]
      : [];
  const rules = [...allowed, ...stored.rules.filter(isUneditable)];
  return workflow('messagePrivacy', {
    settings: {
      _: 'newChatPrivacySettings',
      allow_new_chats_from_unknown_users: choice !== 'contacts',
      incoming_paid_message_star_count: starCount,
    },
    ...(choice !== 'everybody' && { rules: { _: 'userPrivacySettingRules', rules } }),
  });
}
