/** Dialogs to clear, delete or leave a chat, its timer and sharing setting, and the Premium prompt. */
export { AutoDeleteTimerView } from './AutoDeleteTimerView';
export { ClearHistoryDialog } from './ClearHistoryDialog';
export { DeletePrivateChatDialog } from './DeletePrivateChatDialog';
export { LeaveGroupView } from './LeaveGroupView';
export { PremiumFeatureDialog } from './PremiumFeatureDialog';
export { useDisableSharing } from './useDisableSharing';
export { useTelegramAction } from './useTelegramAction';
