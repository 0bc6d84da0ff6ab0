/** The pieces of a search within a chat: a result's sender and line, and the calendar to pick a day from. */
export { MonthCalendar } from './MonthCalendar';
export { messagePreviewText, SenderName, type SenderNameProps } from './SenderName';
