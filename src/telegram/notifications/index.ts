// Desktop notifications of new messages: which are shown, the unread badge, and how a click opens the chat.

export { registerNotificationIpc } from './channels';
export { DesktopNotificationService } from './notification-service';
