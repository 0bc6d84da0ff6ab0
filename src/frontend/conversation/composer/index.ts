/** The footer of a conversation with its composer, and access to its draft. */
export { usePasteAndDrop } from './attachments';
export { appendToDraft, draftOf, forwardDraft, useConversationDraft, useShownDraft } from './drafts';
export { focusMessageFieldSoon, useMessageField, useWritingFocus } from './editor';
export type { ReplyKeyboard } from './footer/bars';
export { ChatFooter, type ChatFooterProps, type FooterBots } from './footer/ChatFooter';
export { NotSentBar } from './footer/NotSentBar';
export { type SendTarget, sendBesideDraft, textContent } from './sending/sendRequests';
export type { BotCommand } from './view/botCommands';
