/** What the flows for picking people and chats share: their frame, and loading the choices. */
export { isGone, readChats, readMemberUsers } from './choices';
export { PickerDialog } from './PickerDialog';
