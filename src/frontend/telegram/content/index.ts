/** What messages say: typed text on its way out, and received text as previews, segments and links. */
export {
  type AttachmentBatch,
  type AttachmentKind,
  attachmentCaption,
  attachmentFromPath,
  attachmentInputContent,
  attachmentsLabel,
  blockedKindsMessage,
  type ComposerAttachment,
  canSendAnyMedia,
  canSendAttachmentKind,
  fileKindFromPath,
  groupComposerAttachmentsIntoAlbums,
  splitAttachmentsBySendRights,
} from './attachments';
export { botCommandText, filterMentionCandidates } from './completion';
export { parseComposerMarkdown } from './markdown';
export {
  editableMessageText,
  formattedTextOfMessage,
  formattedTextOrCaption,
  messageTextOrCaption,
} from './messageText';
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
export { buildThreadReplyRequest } from './threadReply';
