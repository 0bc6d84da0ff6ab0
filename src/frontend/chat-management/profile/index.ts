/** The profile of one Telegram user, and the parts of it that other screens show. */
export { UserInfoSection } from './UserInfoSection';
export { UserProfileContainer } from './UserProfileContainer';
export { UserStatusLine } from './UserStatusLine';
