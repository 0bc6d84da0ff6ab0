/*
 * Shows the privacy page: a reading for each value, and dialogs that change them. A dialog pushes
 * its result into the page's reading, so the row follows without being read again. `dialog` names
 * the open one; the rows for privacy rules and messages manage their own dialogs. The switch for
 * frequent contacts has no dialog and saves as it is moved, keeping up with moves made during a
 * save.
 */
import { useRef, useState } from 'react';
import { useAsyncAction } from '../../../foundation/kit';
import { logged } from '../../../foundation/observability';
import { SettingsCard, SettingsRow, SwitchRow } from '../../../foundation/ui';
import { readDefaultAutoDeleteTime } from '../../../telegram/data';
import { DurationPicker } from '../common/DurationPicker';
import { formatAccountTtl, formatDurationLabel } from '../common/periods';
import { SAVE_FAILED, showKnown, UNKNOWN, useReading } from '../common/reading';
import { BlockedUsersDialog } from './BlockedUsersDialog';
import { ConnectedWebsitesDialog } from './ConnectedWebsitesDialog';
import { MessagesPrivacyRow } from './MessagesPrivacyRow';
import { PrivacyRuleRow } from './PrivacyRuleRow';
import { PRIVACY_SETTING_ITEMS } from './privacyRules';
import * as requests from './requests';

/**
 * Shared by the readings in this file, so the log text alone does not tell which of them failed.
 */
const LOAD_FAILED = 'PrivacySettings: loadAll failed';
/**
 * Marked in the picker when the period is unknown or 0. It has to be one of the options below,
 * here '18 months'.
 */
const DEFAULT_ACCOUNT_TTL_DAYS = 540;

/** Days. */
const ACCOUNT_TTL_OPTIONS = [
  { value: 30, label: '1 month' },
  { value: 90, label: '3 months' },
  { value: 180, label: '6 months' },
  { value: 365, label: '1 year' },
  { value: 540, label: '18 months' },
  { value: 730, label: '2 years' },
];

/** Seconds. */
const AUTO_DELETE_OPTIONS = [0, 86_400, 604_800, 2_592_000].map((value) => ({
  value,
  label: formatDurationLabel(value),
}));

export function PrivacySettings() {
  // These are separate readings, so each row can show its own value or the placeholder for an
  // unknown one.
  const hasPassword = useReading(LOAD_FAILED, requests.readHasPassword);
  const blocked = useReading(LOAD_FAILED, requests.readBlockedCount);
  const autoDelete = useReading(LOAD_FAILED, readDefaultAutoDeleteTime);
  const accountTtl = useReading(LOAD_FAILED, requests.readAccountTtl);
  // Just the number is kept, as the dialog reads the list itself. The card is hidden at 0 but
  // shown after a failed read. The dialog is rendered outside the card, so it stays open when
  // disconnecting the last website makes the card disappear.
  const websites = useReading(LOAD_FAILED, async () => (await requests.readWebsites()).length);
  // A single value, so at most one of these four dialogs is open at a time.
  const [dialog, setDialog] = useState<'blocked' | 'autoDelete' | 'accountTtl' | 'websites' | null>(null);
  const close = () => setDialog(null);
  // For the pickers, which are given their current value by the page and would otherwise show an
  // old one. The dialogs for blocked users and websites load their own lists and are opened
  // directly.
  function openAnew(name: typeof dialog, { refresh }: Pick<typeof autoDelete, 'refresh'>): void {
    void refresh();
    setDialog(name);
  }

  return (
    <>
      <SettingsCard footnote="Automatically delete messages for everyone after a period of time in all new chats you start.">
        <SettingsRow
          label="Two-Step Verification"
          value={
            <span title="Must be managed through Telegram">
              {showKnown(hasPassword.value, (on) => (on ? 'On' : 'Off'))}
            </span>
          }
        />
        <SettingsRow
          label="Blocked Users"
          value={showKnown(blocked.value, (count) => String(count || 'None'))}
          onClick={() => setDialog('blocked')}
        />
        <SettingsRow
          label="Auto-Delete Messages"
          value={showKnown(autoDelete.value, formatDurationLabel)}
          disabled={autoDelete.value === undefined}
          onClick={() => openAnew('autoDelete', autoDelete)}
        />
      </SettingsCard>
      <SettingsCard title="Privacy">
        {PRIVACY_SETTING_ITEMS.map((item) => (
          <PrivacyRuleRow key={item.key} item={item} />
        ))}
        <MessagesPrivacyRow />
      </SettingsCard>
      <SettingsCard
        title="Delete My Account"
        footnote="If you do not come online at least once within this period, your account will be deleted along with all messages and contacts."
      >
        <SettingsRow
          label="If Away For"
          value={formatAccountTtl(accountTtl.value ?? 0) || UNKNOWN}
          disabled={accountTtl.value === undefined}
          onClick={() => openAnew('accountTtl', accountTtl)}
        />
      </SettingsCard>
      <FrequentContactsCard />
      {Boolean(websites.value || websites.error) && (
        <SettingsCard title="Connected Websites">
          <SettingsRow
            label="Logged In with Telegram"
            value={showKnown(websites.value, String)}
            onClick={() => setDialog('websites')}
          />
        </SettingsCard>
      )}
      {dialog === 'blocked' && <BlockedUsersDialog onChange={blocked.push} onClose={close} />}
      {dialog === 'websites' && <ConnectedWebsitesDialog onChange={websites.push} onClose={close} />}
      <DurationPicker
        isOpen={dialog === 'autoDelete'}
        title="Auto-Delete Messages"
        description="Automatically delete messages in new chats after a period of time."
        options={AUTO_DELETE_OPTIONS}
        currentValue={autoDelete.value ?? 0}
        onSave={(time) => requests.saveAutoDeleteTime(time).then(() => autoDelete.push(time))}
        onClose={close}
      />
      <DurationPicker
        isOpen={dialog === 'accountTtl'}
        title="Delete account after"
        description="If you do not come online within this period, your account will be deleted."
        options={ACCOUNT_TTL_OPTIONS}
        currentValue={accountTtl.value || DEFAULT_ACCOUNT_TTL_DAYS}
        onSave={(days) => requests.saveAccountTtl(days).then(() => accountTtl.push(days))}
        onClose={close}
      />
    </>
  );
}

/**
 * A switch over an option with the opposite sense: `disable_top_chats` is true when suggestions
 * are off. `isDisabled` keeps the option's sense and `isOn` the switch's, so the value is negated
 * on the way in and out.
 */
function FrequentContactsCard() {
  const label = 'Suggest Frequent Contacts';
  const isDisabled = useReading(LOAD_FAILED, () => requests.readFlag('disable_top_chats'));
  // The latest position of the switch, null until it is first moved. It is a ref because a save
  // already running must see later moves, which a state value captured at its start would not
  // show.
  const wanted = useRef<boolean>(null);
  // Saves until the position last saved is the one wanted. If the switch goes on and then off
  // during the first request, `saved` is true and `wanted` false, so a second pass saves off. If
  // it is back on by the time the request ends, the two agree and no further request is sent.
  const save = useAsyncAction(
    async () => {
      // The switch may be moved again meanwhile.
      for (let saved: boolean | null = null; saved !== wanted.current; ) {
        // Fixed for this pass, as `wanted` may change during the request and `saved` must record
        // what was really sent. It is not null, because `change` sets it before running the save.
        const isOn: boolean = wanted.current!;
        try {
          await logged('PrivacySettings: setOption disable_top_chats failed', () =>
            requests.saveTopChatsDisabled(!isOn),
          );
          saved = isOn;
        } catch (error) {
          // Puts the switch back to the opposite of what failed: if turning it on fails,
          // `isDisabled` becomes true and the switch shows off.
          isDisabled.push(isOn);
          // Ends the loop and gives the action its error, which appears as the switch's
          // description.
          throw error;
        }
      }
    },
    { failed: label, describeError: SAVE_FAILED },
  );
  // The position is recorded before the save runs: on the first move the loop would otherwise find
  // null on both sides and save nothing. The switch moves at once, without waiting for the
  // request.
  const change = (isOn: boolean) => {
    wanted.current = isOn;
    isDisabled.push(!isOn);
    save.run();
  };
  return (
    <SettingsCard footnote="Display people you message frequently at the top of the search section for quick access.">
      {isDisabled.value === undefined ? (
        <SettingsRow label={label} value={UNKNOWN} />
      ) : (
        <SwitchRow label={label} description={save.error} checked={!isDisabled.value} onChange={change} />
      )}
    </SettingsCard>
  );
}
