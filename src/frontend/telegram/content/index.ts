/** The content of messages: parsing typed text, and showing received text as previews, segments and links. */
export {
  attachmentFromPath,
  attachmentInputContent,
  attachmentsLabel,
  blockedKindsMessage,
  type ComposerAttachment,
  canSendAnyMedia,
  groupComposerAttachmentsIntoAlbums,
  splitAttachmentsBySendRights,
} from './attachments';
export { chatFromSummary, chatListFromKey } from './chatFromSummary';
export { botCommandText, filterMentionCandidates } from './completion';
export { contentWording } from './contentWordings';
export { copyMessageText, formattedTextToHtml } from './copyText';
export { FormattedText } from './FormattedText';
export { default as formattedTextStyles } from './FormattedText.module.css';
export { LinkConfirmDialog } from './LinkConfirmDialog';
export { isDeceptiveLinkText, linkPreviewNeedsConfirm } from './linkSafety';
export { parseComposerMarkdown, plainFormattedText } from './markdown';
export {
  editableMessageText,
  formattedTextOrCaption,
  messageTextOrCaption,
} from './messageText';
export { NoticeSnackbar } from './NoticeSnackbar';
export {
  buildPollViewModel,
  type PollOptionViewModel,
  type PollViewModel,
  pollHeaderLabel,
  pollPreviewText,
  pollVoteCountLabel,
} from './polls';
export {
  draftOrLastMessagePreview,
  draftText,
  lastMessagePreview,
  summaryLastMessagePreview,
} from './previews';
export { ALLOWED_REACTION_EMOJI, DEFAULT_QUICK_REACTIONS } from './reactionEmoji';
export { formattedTextSegments } from './segments';
export { selectedMessagesText, sortMessagesById, toggleMessagesInSelection } from './selection';
export { describeSendError } from './sendErrors';
export {
  ALL_SEND_RIGHTS,
  effectiveSendRights,
  mayWrite,
  NO_SEND_RIGHTS,
  type PollCreationCapability,
  pollCreationCapability,
  type SendRights,
  slowModeDelayExpiresIn,
} from './sendRights';
export { useFailureReport } from './useFailureReport';
