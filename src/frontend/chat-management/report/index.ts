/** Reporting a chat or its messages to Telegram. */
export { ReportChatDialog, type ReportChatDialogProps } from './ReportChatDialog';
