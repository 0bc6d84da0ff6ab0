/*
 * Shows the list of settings sections beside the one that is open. A click stores the section
 * together with the key of the current location and leaves the URL alone. On render, that choice
 * counts only while the location key is still the same; otherwise the query string decides, so a
 * navigation overrides an old choice without having to clear it.
 */
import { Fragment } from 'react';
import { useLocation } from 'react-router';
import { createStore } from '../../foundation/stores';
import { useRecoveryEmailSettingsBadge } from '../recovery-badge';
import styles from './SettingsScreen.module.css';
import {
  accountSectionKeys,
  parseSettingsSection,
  SETTINGS_SECTIONS,
  type SettingsSection,
} from './sectionTable';

/** The chosen section is kept per navigation, even if the screen is remounted. */
const useChoiceStore = createStore<{ choice: { locationKey: string; section: SettingsSection } | null }>(
  'account',
  () => ({ choice: null }),
);

export function SettingsScreen() {
  const location = useLocation();
  const { choice } = useChoiceStore();
  const needsRecoveryEmail = useRecoveryEmailSettingsBadge();
  // A choice made under key "a" is ignored once a navigation has produced key "b", even if the
  // path is the same.
  const isSameNavigation = choice?.locationKey === location.key;
  const shown = choice && isSameNavigation ? choice.section : parseSettingsSection(location.search);

  // The divider appears where an account section is followed by another kind; the first entry has
  // no predecessor, and undefined is not in the set. The current entry is found by object
  // identity, so `shown` must come from the section table. The key on the pane remounts it on a
  // change of section, so no state carries over.
  return (
    <div className={styles.screen}>
      <nav className={styles.list} aria-label="Settings sections">
        <h1 className={styles.heading}>Settings</h1>
        {SETTINGS_SECTIONS.map((section, index) => (
          <Fragment key={section.key}>
            {accountSectionKeys.has(SETTINGS_SECTIONS[index - 1]?.key) &&
              !accountSectionKeys.has(section.key) && <hr className={styles.divider} />}
            <button
              type="button"
              className={styles.entry}
              aria-current={section === shown ? 'page' : undefined}
              onClick={() => useChoiceStore.setState({ choice: { locationKey: location.key, section } })}
            >
              <section.icon size={18} />
              <span className={styles.label}>{section.label}</span>
              {section.key === 'zulvo-account' && needsRecoveryEmail && (
                <span className={styles.badge} role="img" aria-label="Action needed">
                  !
                </span>
              )}
            </button>
          </Fragment>
        ))}
      </nav>
      <section key={shown.key} className={styles.pane} aria-label={shown.label}>
        <div className={styles.content}>
          <h2 className={styles.title}>{shown.label}</h2>
          <shown.view />
        </div>
      </section>
    </div>
  );
}
