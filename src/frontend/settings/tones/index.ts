/** The notification tones that the page synthesises. */
export { playNotificationTone } from './tones';
