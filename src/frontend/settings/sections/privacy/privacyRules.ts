/*
 * Translates between Telegram's ordered list of privacy rules and the simpler picture in the
 * settings: one base choice plus users who are always or never allowed. Reading takes the choice
 * from the first rule that implies one and counts the exceptions for the summaries. Writing builds
 * a new list from the picker's values and carries over stored rules that it cannot express. Both
 * directions rest on the same table of base rules, so a new entry there changes what is read and
 * what is kept.
 */
import type * as Td from 'tdlib-types';

export type Rules = Td.userPrivacySettingRules;
type Rule = Td.UserPrivacySettingRule;
export type PrivacyKey = Td.UserPrivacySetting['_'];
export type PrivacyChoice = 'everybody' | 'contacts' | 'nobody';

export const PRIVACY_CHOICES = { everybody: 'Everybody', contacts: 'My Contacts', nobody: 'Nobody' };

export interface PrivacySettingItem {
  key: PrivacyKey;
  label: string;
  allowedChoices?: readonly PrivacyChoice[];
  allowExceptions?: boolean;
}

export const PRIVACY_SETTING_ITEMS: readonly PrivacySettingItem[] = [
  { key: 'userPrivacySettingShowPhoneNumber', label: 'Phone Number' },
  {
    key: 'userPrivacySettingAllowFindingByPhoneNumber',
    label: 'Find Me by Phone',
    allowedChoices: ['everybody', 'contacts'],
    allowExceptions: false,
  },
  { key: 'userPrivacySettingShowStatus', label: 'Last Seen & Online' },
  { key: 'userPrivacySettingAllowChatInvites', label: 'Groups & Channels' },
  { key: 'userPrivacySettingShowProfilePhoto', label: 'Profile Photos' },
  { key: 'userPrivacySettingShowBio', label: 'Bio' },
  { key: 'userPrivacySettingAutosaveGifts', label: 'Gifts' },
  { key: 'userPrivacySettingShowBirthdate', label: 'Birthday' },
  { key: 'userPrivacySettingShowLinkInForwardedMessages', label: 'Forwarded Messages' },
  { key: 'userPrivacySettingAllowPrivateVoiceAndVideoNoteMessages', label: 'Voice Messages' },
];

const BASE_RULES = {
  everybody: { _: 'userPrivacySettingRuleAllowAll' },
  contacts: { _: 'userPrivacySettingRuleAllowContacts' },
  nobody: { _: 'userPrivacySettingRuleRestrictAll' },
} as const;

/**
 * Rules without an entry, such as lists of users, say nothing about the choice. An entry also
 * makes isUneditable false, so buildPrivacyRules has to treat restricted contacts separately.
 */
const CHOICE_OF_RULE: Partial<Record<Rule['_'], PrivacyChoice>> = {
  userPrivacySettingRuleAllowAll: 'everybody',
  userPrivacySettingRuleAllowContacts: 'contacts',
  userPrivacySettingRuleRestrictAll: 'nobody',
  userPrivacySettingRuleRestrictContacts: 'everybody',
};

type Side = 'Allow' | 'Restrict';
/**
 * Matches by the prefix of the type name, so 'Allow' also takes in base rules such as AllowAll;
 * they hold no ids and add nothing to lists or counts.
 */
const rulesOf = ({ rules }: Rules, side: Side) =>
  rules.filter((rule) => rule._.startsWith(`userPrivacySettingRule${side}`));

/**
 * The first rule with a choice decides: a user list followed by AllowContacts gives 'contacts'. An
 * empty list gives 'nobody'.
 */
export const privacyRulesToChoice = ({ rules }: Rules): PrivacyChoice =>
  rules.map((rule) => CHOICE_OF_RULE[rule._]).find(Boolean) ?? 'nobody';

export const exceptedUserIds = (rules: Rules, side: Side): number[] =>
  rulesOf(rules, side).flatMap((rule) => ('user_ids' in rule ? rule.user_ids : []));

/** A chat counts as one, whatever its number of members. */
const countPrivacyExceptions = (rules: Rules, side: Side) =>
  exceptedUserIds(rules, side).length +
  rulesOf(rules, side).flatMap((rule) => ('chat_ids' in rule ? rule.chat_ids : [])).length;

export function privacyRuleSummary(rules: Rules): string {
  const choice = privacyRulesToChoice(rules);
  // Only exceptions against the choice count: those allowed under 'nobody', those restricted
  // otherwise. Users 1 and 2 allowed before RestrictAll give "Nobody (+2)".
  const count = countPrivacyExceptions(rules, choice === 'nobody' ? 'Allow' : 'Restrict');
  if (choice === 'contacts' || count === 0) return PRIVACY_CHOICES[choice];
  return `${PRIVACY_CHOICES[choice]} (${choice === 'nobody' ? '+' : '-'}${count})`;
}

const AUDIENCES = { everybody: 'Everybody', contacts: 'Only your contacts', nobody: 'Nobody' };

/**
 * Any rule besides a single one counts as an exception here, also one without users. The space at
 * the end lets more text follow.
 */
export const birthdayAudience = (rules: Rules) =>
  `${AUDIENCES[privacyRulesToChoice(rules)]} can see your birthday${rules.rules.length > 1 ? ', with exceptions' : ''}. `;

/**
 * Rules that no dialog can edit: neither a list of users nor a base rule, for instance the members of a chat.
 */
export const isUneditable = (rule: Rule) => !('user_ids' in rule || CHOICE_OF_RULE[rule._]);

/** Rules in `stored` that the picker cannot edit are kept, before the base rule. */
export function buildPrivacyRules(
  choice: PrivacyChoice,
  always: number[],
  never: number[],
  stored: Rules,
): Rules {
  // Telegram applies the first rule that matches, so exceptions must precede the base rule, which
  // would otherwise decide for everyone.
  const rules: Rule[] = [];
  // An empty list adds no rule.
  if (always.length > 0) rules.push({ _: 'userPrivacySettingRuleAllowUsers', user_ids: always });
  if (never.length > 0) rules.push({ _: 'userPrivacySettingRuleRestrictUsers', user_ids: never });
  // "Everybody but my contacts" would contradict any other choice.
  const isKept = (rule: Rule) =>
    rule._ === 'userPrivacySettingRuleRestrictContacts' ? choice === 'everybody' : isUneditable(rule);
  // The stored user lists and base rule are filtered out because new ones replace them; keeping
  // them would leave two base rules in the list.
  return {
    _: 'userPrivacySettingRules',
    rules: [...rules, ...stored.rules.filter(isKept), BASE_RULES[choice]],
  };
}
