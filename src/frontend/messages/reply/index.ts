/** Previews of a message that another message, or the composer, refers to. */
export { ComposerReplyBar, EditMessageBar, WaitingTextBar } from './composerBars';
export { ReplyPreview } from './ReplyPreview';
