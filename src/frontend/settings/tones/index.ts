/** The notification tones that the page makes itself. */
export { playNotificationTone } from './tones';
