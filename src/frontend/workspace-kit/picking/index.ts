/** What the flows that pick people and chats share: their frame, and the reads behind their choices. */
export { isGone, readChats, readMemberUsers } from './choices';
export { PickerDialog } from './PickerDialog';
