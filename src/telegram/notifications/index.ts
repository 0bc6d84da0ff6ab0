// Desktop notifications of new messages: who is told of what, the unread badge, and the way from a click to the chat.

export { registerNotificationIpc } from './channels';
export { DesktopNotificationService } from './notification-service';
