import { changeOver } from '../../../../shared/concurrency';
import { sameItems } from '../../../../shared/equality';
import { mergeEdits } from '../../../../shared/merge-edits';
import { invokeOrThrow, workflow } from '../../../telegram/data';
import { loadPremiumOption } from '../../../telegram/preferences';
import { exceptedUserIds, isUneditable, type Rules } from './privacyRules';
import { readFlag, readRules } from './requests';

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

const DEFAULT_PAID_MESSAGE_STAR_COUNT = 10;

/** What the user has changed in the dialog; the rest follows Telegram. */
export interface MessagesPrivacyEdits {
  choice?: MessagesPrivacyChoice;
  starCount?: number;
  /** Who may always write without paying, before and after the change. */
  allowed?: { before: number[]; after: number[] };
}

/** The stars that a message costs where it is charged for, within Telegram's range. */
export const starsPerMessage = ({ starCount, starMax }: MessagesPrivacyState, edits: MessagesPrivacyEdits) =>
  Math.min(starMax, Math.max(1, (edits.starCount ?? starCount) || DEFAULT_PAID_MESSAGE_STAR_COUNT));

export function allowedUserIds(unpaid: Rules, { allowed }: MessagesPrivacyEdits): number[] {
  const stored = exceptedUserIds(unpaid, 'Allow');
  return allowed ? mergeEdits(allowed.before, allowed.after, stored) : stored;
}

/**
 * Lays the edits over what Telegram has now, since it tells of no change of these settings. While everybody may write,
 * its list of users who write for free is not changed.
 */
export function saveMessagesPrivacy(edits: MessagesPrivacyEdits): Promise<MessagesPrivacyState> {
  return changeOver(
    'messages privacy',
    () => Promise.all([readMessagesPrivacy(), readRules('userPrivacySettingAllowUnpaidMessages')]),
    async ([state, stored]) => {
      const choice = edits.choice ?? state.choice;
      const starCount = choice === 'charge' ? starsPerMessage(state, edits) : 0;
      const user_ids = allowedUserIds(stored, edits);
      const isSame = choice === state.choice && starCount === state.starCount;
      if (isSame && sameItems(user_ids, exceptedUserIds(stored, 'Allow'))) return state;
      const allowed =
        user_ids.length > 0 ? [{ _: 'userPrivacySettingRuleAllowUsers', user_ids } as const] : [];
      const rules = [...allowed, ...stored.rules.filter(isUneditable)];
      await workflow('messagePrivacy', {
        settings: {
          _: 'newChatPrivacySettings',
          allow_new_chats_from_unknown_users: choice !== 'contacts',
          incoming_paid_message_star_count: starCount,
        },
        ...(choice !== 'everybody' && { rules: { _: 'userPrivacySettingRules', rules } }),
      });
      return { ...state, choice, starCount };
    },
  );
}
