/*
 * Holds the table of settings sections, from which the key type, the list on screen and the lookup
 * by query string are derived. Lookups search the filtered list, so a query that names Support
 * outside production leads to Profile, as an unknown name does.
 */
import type { ComponentType } from 'react';
import { isProductionChannel } from '../../foundation/config';
import {
  Edit,
  Folder,
  type IconComponent,
  Info,
  Lock,
  NewWindow,
  Notification,
  Settings,
  User,
} from '../../foundation/icons';
import * as views from '../sections';

/**
 * Named because it is also the fallback of the lookup. The list holds this same object, which lets
 * the screen mark the current entry by identity.
 */
const PROFILE = { key: 'profile', label: 'Profile', icon: User, view: views.ProfileSettings } as const;

/**
 * The order here is the order on screen. The account sections have to stay next to each other, or
 * the list would get more than one divider.
 */
const ALL_SECTIONS = [
  PROFILE,
  { key: 'zulvo-account', label: 'Zulvo Account', icon: Lock, view: views.ZulvoAccountSettings },
  { key: 'general', label: 'General', icon: Settings, view: views.GeneralSettings },
  {
    key: 'notifications',
    label: 'Notifications and Sounds',
    icon: Notification,
    view: views.NotificationsSettings,
  },
  { key: 'privacy', label: 'Privacy and Security', icon: Lock, view: views.PrivacySettings },
  { key: 'data', label: 'Data and Storage', icon: Info, view: views.DataStorageSettings },
  { key: 'sessions', label: 'Active Sessions', icon: NewWindow, view: views.ActiveSessionsSettings },
  { key: 'appearance', label: 'Appearance', icon: Edit, view: views.AppearanceSettings },
  { key: 'folders', label: 'Chat Folders', icon: Folder, view: views.ChatFoldersSettings },
  { key: 'support', label: 'Support', icon: Info, view: views.SupportSettings },
] as const;

/**
 * A union of the literal keys, which `as const` preserves; without it this would be plain
 * `string`.
 */
type SettingsSectionKey = (typeof ALL_SECTIONS)[number]['key'];

/**
 * The common shape of the entries; a view is rendered without props.
 */
export interface SettingsSection {
  key: SettingsSectionKey;
  label: string;
  icon: IconComponent;
  view: ComponentType;
}

/** Outside production, the title bar's help menu replaces the Support section. */
export const SETTINGS_SECTIONS: readonly SettingsSection[] = ALL_SECTIONS.filter(
  ({ key }) => key !== 'support' || isProductionChannel,
);

/** The sections that are separated from the rest in the list. */
export const accountSectionKeys: ReadonlySet<string | undefined> = new Set(['profile', 'zulvo-account']);

/** The section named in a query string, else the first. */
export function parseSettingsSection(query: string): SettingsSection {
  // Null if the query has no `section`, which matches no key and so gives Profile;
  // `?section=sessions` gives Active Sessions.
  const wanted = new URLSearchParams(query).get('section');
  return SETTINGS_SECTIONS.find(({ key }) => key === wanted) ?? PROFILE;
}
