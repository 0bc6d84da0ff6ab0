/** The keys of the page's local storage that belong to the device, whoever is signed in. */
export const deviceStorageKeys = {
  appearance: 'zulvo.settings.appearance',
  chatPanelWidth: 'zulvo.chatPanelWidth',
  recentEmoji: 'composer.recentEmoji',
} as const;
