/** The settings page: the list of sections and the chosen one. */
export { SettingsScreen } from './SettingsScreen';
