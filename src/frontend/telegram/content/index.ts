/** What messages say: typed text on its way out, and received text as previews, segments and links. */
export {
  type AttachmentBatch,
  attachmentCaption,
  attachmentFromPath,
  attachmentInputContent,
  attachmentsLabel,
  blockedKindsMessage,
  type ComposerAttachment,
  canSendAnyMedia,
  canSendAttachmentKind,
  groupComposerAttachmentsIntoAlbums,
  splitAttachmentsBySendRights,
} from './attachments';
export {
  chatFromSummary,
  chatListFromKey,
  chatTypeFromSummary,
  contentFromStoredText,
} from './chatFromSummary';
export { botCommandText, filterMentionCandidates } from './completion';
export { contentWording, type WordingPlace } from './contentWordings';
export { copyMessageText, formattedTextToHtml } from './copyText';
export { FormattedText, type FormattedTextProps, renderSegment } from './FormattedText';
export { default as formattedTextStyles } from './FormattedText.module.css';
export { LinkConfirmDialog, type LinkConfirmDialogProps } from './LinkConfirmDialog';
export { isDeceptiveLinkText, linkPreviewNeedsConfirm } from './linkSafety';
export { parseComposerMarkdown, plainFormattedText } from './markdown';
export {
  editableMessageText,
  formattedTextOrCaption,
  messageTextOrCaption,
} from './messageText';
export { NoticeSnackbar, type NoticeSnackbarProps } from './NoticeSnackbar';
export {
  buildPollViewModel,
  type PollOptionViewModel,
  type PollViewModel,
  pollHeaderLabel,
  pollPreviewText,
  pollQuestionText,
  pollVoteCountLabel,
} from './polls';
export {
  type ChatRowPreview,
  draftOrLastMessagePreview,
  draftText,
  lastMessagePreview,
  summaryLastMessagePreview,
} from './previews';
export { SafeLink, type SafeLinkProps } from './SafeLink';
export { Spoiler } from './Spoiler';
export { formattedTextSegments, type TextSegment, type TextStyle } from './segments';
export { selectedMessagesText, sortMessagesById, toggleMessagesInSelection } from './selection';
export { describeSendError, TELEGRAM_SEND_ERROR_MESSAGES } from './sendErrors';
export {
  ALL_SEND_RIGHTS,
  effectiveSendRights,
  intersectSendRights,
  NO_SEND_RIGHTS,
  type PollCreationCapability,
  pollCreationCapability,
  type SendRights,
  sendRightsFromPermissions,
  slowModeDelayExpiresIn,
} from './sendRights';
