/** Searching and selecting Telegram people and chats. */
export { AddMembersPicker, type AddMembersPickerProps } from './AddMembersPicker';
export { EntityRow, ROW_AVATAR_PX } from './EntityRow';
export {
  ImportChatsPicker,
  type TelegramRole,
} from './ImportChatsPicker';
export { type MemberItem, memberName } from './memberItems';
export { useEntitySearch } from './useEntitySearch';
