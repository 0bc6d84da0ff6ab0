/** The questions before a chat is cleared, deleted or left, its auto-delete timer and its sharing switch. */
export {
  AUTO_DELETE_PRESETS,
  AutoDeleteTimerView,
  type AutoDeleteTimerViewProps,
} from './AutoDeleteTimerView';
export { ClearHistoryDialog, type ClearHistoryDialogProps } from './ClearHistoryDialog';
export { DeleteChatDialog, type DeleteChatDialogProps } from './DeleteChatDialog';
export { type DeleteChatChoice, runDeletePrivateChatWorkflow } from './deletePrivateChat';
export { LeaveGroupView, type LeaveGroupViewProps } from './LeaveGroupView';
export { type DisableSharingOption, useDisableSharing } from './useDisableSharing';
export { transferOwnershipErrorText } from './useOwnershipTransfer';
