/** The parts of a search within a chat: a result's sender and text, and a calendar to pick a day. */
export { MonthCalendar } from './MonthCalendar';
export { messagePreviewText, SenderName } from './SenderName';
