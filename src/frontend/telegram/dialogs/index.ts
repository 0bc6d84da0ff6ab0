/** Dialogs to clear, delete or leave a chat, its timer and sharing setting, and the Premium prompt. */
export { AutoDeleteTimerView, type AutoDeleteTimerViewProps } from './AutoDeleteTimerView';
export { ClearHistoryDialog, type ClearHistoryDialogProps } from './ClearHistoryDialog';
export { DeletePrivateChatDialog } from './DeletePrivateChatDialog';
export { LeaveGroupView, type LeaveGroupViewProps } from './LeaveGroupView';
export { PremiumFeatureDialog } from './PremiumFeatureDialog';
export { type DisableSharingOption, useDisableSharing } from './useDisableSharing';
export { useTelegramAction } from './useTelegramAction';
