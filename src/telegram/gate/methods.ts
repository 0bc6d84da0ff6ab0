/** What the page needs to sign in and to link its accounts, before it is known whose session this is. */
export const tdlibMethodsWhilePending: ReadonlySet<string> = new Set([
  'getAccentColors',
  'getAuthorizationState',
  'getMe',
  'setAuthenticationPhoneNumber',
  'checkAuthenticationCode',
  'resendAuthenticationCode',
  'checkAuthenticationPassword',
  'requestQrCodeAuthentication',
  'registerUser',
  'searchPublicChat',
  'openChat',
  'sendMessage',
]);

/** These end the session, which only the main process does, in its order. */
export const tdlibLifecycleMethods: ReadonlySet<string> = new Set(['logOut', 'destroy', 'close']);

/** What the page may never ask for: the account's keys and credentials, the library itself, and its files. */
export const tdlibRefusedMethods: ReadonlySet<string> = new Set([
  'confirmQrCodeAuthentication',
  'deleteAccount',
  'setPassword',
  'recoverPassword',
  'setRecoveryEmailAddress',
  'changePhoneNumber',
  'sendPhoneNumberCode',
  'checkPhoneNumberCode',
  'resetPassword',
  'getPasskeyParameters',
  'addLoginPasskey',
  'removeLoginPasskey',
  'setLoginEmailAddress',
  'resendLoginEmailAddressCode',
  'checkLoginEmailAddressCode',
  'confirmSession',
  'setBusinessConnectedBot',
  'setDatabaseEncryptionKey',
  'setTdlibParameters',
  'setLogStream',
  'setLogVerbosityLevel',
  'setLogTagVerbosityLevel',
  'addLogMessage', // one of level 0 ends the process
  'addProxy',
  'editProxy',
  'enableProxy',
  'preliminaryUploadFile',
  'deleteFile',
]);

/** The options that `setOption` may set. */
export const tdlibAllowedOptions: ReadonlySet<unknown> = new Set(['disable_top_chats', 'online']);

/** Failures of these may carry what the user has typed to sign in. */
export const quietAuthMethods: ReadonlySet<string> = new Set([
  'setAuthenticationPhoneNumber',
  'checkAuthenticationCode',
  'resendAuthenticationCode',
  'checkAuthenticationPassword',
  'getAuthorizationState',
]);

/** For these "not found" is an ordinary result. */
export const searchingMethods: ReadonlySet<string> = new Set([
  'getChatMessageByDate',
  'getChatMessageCalendar',
]);

/** After these the chat's administrators, or their titles, may have changed. */
export const memberChangingMethods: ReadonlySet<string> = new Set([
  'setChatMemberStatus',
  'setChatMemberTag',
  'transferChatOwnership',
]);

/** After these the chat and its group are read again. */
export const chatRefreshMethods: ReadonlySet<string> = new Set([
  'addChatToList',
  'joinChat',
  'leaveChat',
  'setChatNotificationSettings',
  'setChatPermissions',
  'setChatSlowModeDelay',
  'setChatAvailableReactions',
  'setChatTitle',
  'setChatDescription',
  'setChatPhoto',
  ...memberChangingMethods,
  'addChatMember',
  'addChatMembers',
  'toggleChatHasProtectedContent',
  'revokeChatInviteLink', // a new primary link takes the place of a revoked one
]);

/** After these the supergroup is read again. */
export const supergroupRefreshMethods: ReadonlySet<string> = new Set([
  'toggleSupergroupIsAllHistoryAvailable',
  'toggleSupergroupIsForum',
  'toggleSupergroupJoinByRequest',
  'setSupergroupUsername',
]);
