/** The profile of one Telegram user, and the parts of it that other screens show. */
export { UserInfoSection, type UserInfoSectionProps } from './UserInfoSection';
export { UserProfileContainer, type UserProfileContainerProps } from './UserProfileContainer';
export { UserStatusLine, type UserStatusLineProps } from './UserStatusLine';
