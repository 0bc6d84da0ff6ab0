import { useCallback, useEffect, useRef, useState } from 'react';
import type * as Td from 'tdlib-types';
import type { GeneralPreferences } from '../../../../shared/preferences';
import { formatCountdown } from '../../../foundation/format';
import { Emoji } from '../../../foundation/icons';
import { classNames } from '../../../foundation/ui';
import { botCommandText, plainFormattedText } from '../../../telegram/content';
import { AttachmentTray, removeComposerAttachments } from '../attachments';
import { isBlank } from '../drafts';
import {
  type CustomEmojiChoice,
  type Format,
  NO_FORMATS,
  RichTextArea,
  type RichTextAreaHandle,
} from '../editor';
import { EmojiSuggestionStrip, loadCustomEmojiPreview, suggestedEmoji } from '../picker';
import { AttachMenu } from './AttachMenu';
import { type BotCommand, matchBotCommands } from './botCommands';
import styles from './ComposerView.module.css';
import { handleComposerKeyDown, type KeyedList } from './composerKeys';
import { FormattingToolbar } from './FormattingToolbar';
import { keepEditorFocus } from './keepEditorFocus';
import { LinkForm } from './LinkForm';
import { MainButton } from './MainButton';
import { PickerPopup } from './PickerPopup';
import { RecordingRow } from './RecordingRow';
import { BotCommandList, MentionList, mentionText } from './suggestionLists';
import { useCompletions } from './useCompletions';
import type { ComposerController } from './useComposerController';
import { useNotice } from './useNotice';

export interface ComposerViewProps {
  composer: ComposerController;
  prefs: Pick<GeneralPreferences, 'checkSpelling' | 'correctSpelling' | 'sendMode'>;
  botCommands?: readonly BotCommand[];
  /** Sends a command that names no bot. */
  onSelectBotCommand?(command: BotCommand): void;
}

const SLOW_MODE_NOTICE_MS = 3000;

/** The composer as the user sees it. It holds only what is open and active; the rest is the controller's. */
export function ComposerView({ composer, prefs, botCommands = [], onSelectBotCommand }: ComposerViewProps) {
  const { chat, content, draft, draftKey, sender, sendError, voice, replyToMessageId, editingMessageId } =
    composer;
  const editor = useRef<RichTextAreaHandle>(null);
  const pickerToggle = useRef<HTMLButtonElement>(null);
  const [formats, setFormats] = useState(NO_FORMATS);
  const [isPickerOpen, setIsPickerOpen] = useState(false);
  const [isBotMenuOpen, setIsBotMenuOpen] = useState(false);
  const [linkForm, setLinkForm] = useState<{ selectedText: string } | null>(null);
  const slowModeNotice = useNotice<true>(SLOW_MODE_NOTICE_MS);
  const { mentions, emoji, ...completions } = useCompletions(chat, content.text);

  // An edit is no new message: attachments, commands and slow mode have no part in it.
  const isEditMode = editingMessageId !== null;
  const attachedFiles = isEditMode ? [] : composer.attachedFiles;
  const offeredCommands = isEditMode ? [] : botCommands;
  const countdown = isEditMode ? 0 : composer.slowModeCountdown;
  const commands = matchBotCommands(offeredCommands, content.text);
  const hasContent = !isBlank(content.text) || attachedFiles.length > 0;

  // A turn later: the menu from which the reply or the edit was chosen gives the focus back as it closes.
  useEffect(() => {
    if (replyToMessageId === null && editingMessageId === null) return;
    const timer = setTimeout(() => editor.current?.focus());
    return () => clearTimeout(timer);
  }, [replyToMessageId, editingMessageId]);

  const applyFormat = useCallback((format: Format) => {
    if (format === 'link') setLinkForm({ selectedText: editor.current?.saveSelection() ?? '' });
    else if (format === 'code' || format === 'spoiler') editor.current?.wrapInline(format);
    else editor.current?.execInline(format);
  }, []);

  function closeLinkForm() {
    setLinkForm(null);
    editor.current?.focus();
  }

  function onTyped(typed: Td.formattedText, caret: number) {
    draft.dispatch({ type: 'typed', content: typed });
    if (!isBlank(typed.text)) sender.actions.sendTyping();
    completions.onTyped(typed.text, caret);
  }

  function selectCommand(command: BotCommand) {
    // Only the typed beginning of the command goes; a message that the user was writing stays.
    if (commands.isTyped) draft.dispatch({ type: 'typed', content: plainFormattedText('') });
    setIsBotMenuOpen(false);
    if (command.bot_username) void sender.sendBotCommand(botCommandText(command));
    else onSelectBotCommand?.(command);
  }

  function send() {
    if (countdown > 0) slowModeNotice.show(true);
    else if (commands.exact && attachedFiles.length === 0) selectCommand(commands.exact);
    else void sender.sendMessage();
  }

  function pickEmoji(picked: string | CustomEmojiChoice | null) {
    if (emoji && picked && editor.current?.completeEmojiShortcode(emoji, picked))
      sender.noteEmojiUsed(picked);
    emoji?.dismiss();
  }

  function pickMember(index: number) {
    if (!mentions) return;
    editor.current?.replaceBeforeCaret(mentions.query.length + 1, mentionText(mentions.items[index]!));
    mentions.dismiss();
  }

  const list: KeyedList | null = emoji
    ? { ...emoji, isRow: true, pick: (index) => pickEmoji(suggestedEmoji(emoji.items[index]!)) }
    : mentions && { ...mentions, isRow: false, pick: pickMember };

  // Heard on the document: the buttons that open these take no focus, and an Escape that nobody takes closes the chat.
  useEffect(() => {
    if (!isPickerOpen && !isBotMenuOpen) return;
    const closePopupsOnEscape = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
      event.preventDefault();
      setIsPickerOpen(false);
      setIsBotMenuOpen(false);
      editor.current?.focus();
    };
    document.addEventListener('keydown', closePopupsOnEscape);
    return () => document.removeEventListener('keydown', closePopupsOnEscape);
  }, [isPickerOpen, isBotMenuOpen]);

  return (
    <div className={styles.composer}>
      <div className={styles.above}>
        {linkForm && (
          <LinkForm
            {...linkForm}
            onClose={closeLinkForm}
            onAdd={(address, label) => {
              editor.current?.createLink(address, label);
              closeLinkForm();
            }}
          />
        )}
        {(isBotMenuOpen || commands.isTyped) && (
          <BotCommandList commands={commands.matching} onSelect={selectCommand} />
        )}
        {isPickerOpen && !voice.isRecording && (
          <PickerPopup
            chatId={chat.id}
            canSendMedia={!isEditMode && composer.canSendOtherMedia}
            editor={editor}
            toggle={pickerToggle}
            sender={sender}
            setIsOpen={setIsPickerOpen}
          />
        )}
        {emoji && (
          <EmojiSuggestionStrip
            query={emoji.query}
            suggestions={emoji.items}
            activeIndex={emoji.activeIndex}
            onHover={emoji.setActiveIndex}
            onSelect={pickEmoji}
          />
        )}
        {mentions && <MentionList mentions={mentions} onPick={pickMember} />}
        <div aria-live="polite" className={styles.notices}>
          {slowModeNotice.shown && countdown > 0 && (
            <p className={styles.notice}>
              {`Slow Mode is active. You can send your next message in ${formatCountdown(countdown)}.`}
            </p>
          )}
          {sendError.shown && (
            <button
              type="button"
              className={classNames(styles.notice, styles.error)}
              title="Dismiss"
              onClick={sendError.clear}
            >
              {sendError.shown}
            </button>
          )}
        </div>
      </div>

      <div className={classNames(styles.box, voice.isRecording && styles.recording)}>
        {voice.isRecording ? (
          <RecordingRow duration={voice.duration} onCancel={voice.cancel} onSend={() => void voice.send()} />
        ) : (
          <>
            <FormattingToolbar formats={formats} isLinkFormOpen={linkForm !== null} onApply={applyFormat} />
            <div className={styles.row}>
              {offeredCommands.length > 0 && (
                <button
                  type="button"
                  className={styles.pill}
                  aria-label="Bot menu"
                  aria-expanded={isBotMenuOpen}
                  onClick={() => setIsBotMenuOpen(!isBotMenuOpen)}
                >
                  Menu
                </button>
              )}
              {!isEditMode && (
                <AttachMenu
                  draftKey={draftKey}
                  canAttachFiles={composer.canAttachFiles}
                  pollAvailability={composer.pollAvailability}
                  sender={sender}
                />
              )}
              <RichTextArea
                ref={editor}
                className={styles.editor}
                value={content}
                placeholder={isEditMode ? 'Edit message...' : 'Write a message...'}
                spellCheck={prefs.checkSpelling}
                autoCorrect={prefs.correctSpelling ? 'on' : 'off'}
                onChangeText={onTyped}
                onCaretChange={completions.onCaretChange}
                onActiveFormatsChange={setFormats}
                loadCustomEmojiPreview={loadCustomEmojiPreview}
                onKeyDown={(event) =>
                  handleComposerKeyDown(event, {
                    list,
                    sendMode: prefs.sendMode,
                    isBlank: isBlank(content.text),
                    hasContent,
                    applyFormat,
                    send,
                  })
                }
              />
              <button
                ref={pickerToggle}
                type="button"
                className={styles.button}
                aria-label="Toggle emoji picker"
                aria-expanded={isPickerOpen}
                onMouseDown={keepEditorFocus}
                onClick={() => setIsPickerOpen(!isPickerOpen)}
              >
                <Emoji size={20} />
              </button>
              <MainButton
                countdown={countdown}
                hasContent={hasContent}
                isEditMode={isEditMode}
                onSend={send}
                onRecord={() => void voice.start()}
              />
            </div>
            <AttachmentTray
              files={attachedFiles}
              onRemoveFile={(index) =>
                removeComposerAttachments(draftKey, attachedFiles.slice(index, index + 1))
              }
            />
          </>
        )}
      </div>
    </div>
  );
}
