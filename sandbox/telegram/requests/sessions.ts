/*
 * Answers requests about sessions, connected websites, the password and the account's time limits,
 * and reports network and storage use. Sessions and passwords are asked of telegram, while the
 * time limits and websites live in the account's settings, where the getters read what the setters
 * wrote. Both kinds of statistics are based on the account's downloaded files.
 */
import { statSync } from 'node:fs';
import { join } from 'node:path';
import { invalid } from '../refusal';
import type { Td } from '../td';
import { type Handlers, ok } from './handlers';

const networks = ['networkTypeWiFi', 'networkTypeMobile'] as const;

export const sessionRequests = {
  getActiveSessions(_request, device) {
    return {
      _: 'sessions',
      sessions: device.telegram.sessionsOf(device),
      inactive_session_ttl_days: device.account.settings.inactiveSessionDays,
    };
  },

  terminateSession({ session_id }, device) {
    device.telegram.terminate(device, [String(session_id)]);
    return ok;
  },

  terminateAllOtherSessions(_request, device) {
    // The current session is left out, so the device that asks stays logged in.
    const others = device.telegram.sessionsOf(device).filter((session) => !session.is_current);
    device.telegram.terminate(
      device,
      others.map(({ id }) => id),
    );
    return ok;
  },

  setInactiveSessionTtl({ inactive_session_ttl_days = 0 }, { account }) {
    // Accepts 1 to 366 days, both included. A missing value becomes 0 and is refused.
    if (inactive_session_ttl_days < 1 || inactive_session_ttl_days > 366) throw invalid('TTL_DAYS_INVALID');
    account.settings.inactiveSessionDays = inactive_session_ttl_days;
    return ok;
  },

  getConnectedWebsites: (_request, { account }) => ({
    _: 'connectedWebsites',
    websites: account.settings.websites,
  }),

  disconnectWebsite({ website_id }, { account }) {
    // Website ids are stored as strings, so the requested id is converted first; a number would
    // never equal one, and nothing would be removed.
    account.settings.websites = account.settings.websites.filter(({ id }) => id !== String(website_id));
    return ok;
  },

  disconnectAllWebsites(_request, { account }) {
    account.settings.websites = [];
    return ok;
  },

  getPasswordState(_request, { account, telegram }) {
    // Null means that no password is set; the hint is then empty.
    const password = telegram.passwordOf(account.viewerId);
    return {
      _: 'passwordState',
      has_password: password !== null,
      password_hint: password?.hint ?? '',
      has_recovery_email_address: false,
      has_passport_data: false,
      login_email_address_pattern: '',
      pending_reset_date: 0,
    };
  },

  getAccountTtl: (_request, { account }) => ({ _: 'accountTtl', days: account.settings.accountDays }),

  setAccountTtl({ ttl }, { account }) {
    // At least 30 days are required, so 29 and a missing value are refused. No upper bound is set
    // here.
    if (!ttl?.days || ttl.days < 30) throw invalid('TTL_DAYS_INVALID');
    account.settings.accountDays = ttl.days;
    return ok;
  },

  getDefaultMessageAutoDeleteTime: (_request, { account }) => ({
    _: 'messageAutoDeleteTime',
    time: account.settings.autoDeleteTime,
  }),

  setDefaultMessageAutoDeleteTime({ message_auto_delete_time }, { account }) {
    // A request without a time stores 0.
    account.settings.autoDeleteTime = message_auto_delete_time?.time ?? 0;
    return ok;
  },

  getNetworkStatistics(_request, { account }) {
    const { size } = account.files.downloaded();
    // All downloaded bytes are credited to the first network, Wi-Fi, and none to mobile, so the
    // entries add up to the downloaded size and count nothing twice.
    const entries = networks.map(
      (network, place): Td.NetworkStatisticsEntry => ({
        _: 'networkStatisticsEntryFile',
        file_type: { _: 'fileTypePhoto' },
        network_type: { _: network },
        sent_bytes: 0,
        received_bytes: place === 0 ? size : 0,
      }),
    );
    // The period starts a day before the account's current time, so it moves along with that
    // clock.
    return { _: 'networkStatistics', since_date: account.now() - 86_400, entries };
  },

  getStorageStatisticsFast(_request, { account, parameters }) {
    const { count, size } = account.files.downloaded();
    // The database size is read from the file on disk at each request, so td.binlog must exist in
    // the database directory; otherwise statSync throws.
    return {
      _: 'storageStatisticsFast',
      files_size: size,
      file_count: count,
      database_size: statSync(join(parameters.databaseDirectory, 'td.binlog')).size,
      language_pack_database_size: 0,
      log_size: 0,
    };
  },
} satisfies Handlers;
