/** The sections of the settings page. Each loads its data when it is opened. */
export { AppearanceSettings } from './AppearanceSettings';
export { ZulvoAccountSettings } from './account/ZulvoAccountSettings';
export { ChatFoldersSettings } from './ChatFoldersSettings';
export { DataStorageSettings } from './data/DataStorageSettings';
export { GeneralSettings } from './GeneralSettings';
export { NotificationsSettings } from './notifications/NotificationsSettings';
export { PrivacySettings } from './privacy/PrivacySettings';
export { ProfileSettings } from './profile/ProfileSettings';
export { SupportSettings } from './SupportSettings';
export { ActiveSessionsSettings } from './sessions/ActiveSessionsSettings';
