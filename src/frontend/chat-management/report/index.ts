/** Reporting a chat or its messages to Telegram. */
export { ReportChatDialog } from './ReportChatDialog';
