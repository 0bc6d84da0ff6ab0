/*
 * Lays out the composer: lists and popups above, then the notices, then either the recording row
 * or the field with its toolbar, buttons and attachments. Typing goes from the editor through
 * onTyped to the draft, and the commands and the field's value are derived from the controller's
 * content. The send button and the send key end in the same send function, which decides between a
 * notice, a bot command and a message. The toolbar and the shortcuts likewise share applyFormat,
 * which acts on the editor through its ref.
 */
import { useCallback, useRef, useState } from 'react';
import type * as Td from 'tdlib-types';
import type { GeneralPreferences } from '../../../../shared/preferences';
import { Emoji } from '../../../foundation/icons';
import { classNames } from '../../../foundation/ui';
import { botCommandText, plainFormattedText } from '../../../telegram/content';
import { AttachmentTray } from '../attachments';
import { isBlank } from '../drafts';
import {
  type Format,
  focusMessageFieldSoon,
  NO_FORMATS,
  RichTextArea,
  type RichTextAreaHandle,
} from '../editor';
import { loadCustomEmojiPreview, MediaPicker } from '../picker';
import { AttachMenu } from './AttachMenu';
import { type BotCommand, matchBotCommands } from './botCommands';
import { ComposerNotices } from './ComposerNotices';
import styles from './ComposerView.module.css';
import { handleComposerKeyDown } from './composerKeys';
import { FormattingToolbar } from './FormattingToolbar';
import { LinkForm } from './LinkForm';
import { MainButton } from './MainButton';
import { PickerPopup } from './PickerPopup';
import { RecordingRow } from './RecordingRow';
import { BotCommandList } from './suggestionLists';
import type { ComposerController } from './useComposerController';
import { useFocusOnOpening } from './useFocusOnOpening';
import { useNotice } from './useNotice';
import { usePopup } from './usePopup';
import { useSuggestions } from './useSuggestions';

export interface ComposerViewProps {
  composer: ComposerController;
  prefs: Pick<GeneralPreferences, 'checkSpelling' | 'correctSpelling' | 'sendMode'>;
  /** If false, the composer only keeps its text. */
  canSend?: boolean;
  /** Null while they are expected. */
  botCommands?: readonly BotCommand[] | null;
  /** Sends a command without a bot's name. */
  onSelectBotCommand?(command: BotCommand): void;
}

const SLOW_MODE_NOTICE_MS = 3000;

/**
 * The composer's view. Its own state is only what is open and active; everything else is in the controller.
 */
export function ComposerView(props: ComposerViewProps) {
  // The default replaces only undefined, so a null botCommands survives and still means that the
  // commands are expected.
  const { composer, prefs, canSend = true, botCommands = [], onSelectBotCommand } = props;
  const { chat, content, draft, edit, sender, sendError, voice } = composer;
  const editor = useRef<RichTextAreaHandle>(null);
  const pickerToggle = useRef<HTMLButtonElement>(null);
  const [formats, setFormats] = useState(NO_FORMATS);
  // The opening number is the form's key. Raising it from 1 to 2 mounts a new form, which starts
  // with the newly selected text instead of keeping the old fields.
  const [linkForm, setLinkForm] = useState<{ selectedText: string; opening: number } | null>(null);
  const slowModeNotice = useNotice<true>(SLOW_MODE_NOTICE_MS);
  const popup = usePopup(editor);
  useFocusOnOpening(composer.draftKey, editor);

  // Attachments, commands and slow mode do not apply to edits.
  const isEditMode = edit !== null;
  const attachedFiles = isEditMode ? [] : composer.attachedFiles;
  const isNewMessage = canSend && !isEditMode;
  // Null becomes an empty list here, so the matching below needs no null check; isMenuAwaited
  // keeps the difference, and shows the Menu button before the commands have come.
  const offeredCommands = (isNewMessage && botCommands) || [];
  const isMenuAwaited = isNewMessage && botCommands === null;
  // Zero during an edit, so neither send nor the main button holds back the saving of an edit.
  const countdown = isEditMode ? 0 : composer.slowModeCountdown;
  // With the text "/st", only commands that start with "st" match. With ordinary text there is no
  // prefix and every offered command matches, so the Menu button can list them all while a message
  // is being written.
  const commands = matchBotCommands(offeredCommands, content.text);
  // selectCommand is a function declaration, so it can be passed here although it is written
  // further down. It reads commands, which must therefore be set by the time it is called.
  const suggestions = useSuggestions({
    chat,
    text: content.text,
    editor,
    sender,
    botCommands: offeredCommands,
    sendMode: prefs.sendMode,
    sendCommand: selectCommand,
  });
  // Unlike a message, a caption may become empty.
  const hasContent = !isBlank(content) || attachedFiles.length > 0 || Boolean(edit?.caption);

  // Uses only refs and state setters, so it needs no dependencies and stays the same function; the
  // memoized toolbar would otherwise get a new onApply at each render.
  const applyFormat = useCallback((format: Format) => {
    if (format === 'link') {
      // The form takes the focus when it opens, so the selection has to be saved first; createLink
      // is called only later, once the form is submitted. An empty string means that nothing was
      // selected.
      const selectedText = editor.current?.saveSelection() ?? '';
      // Another selection is for another link. Without one, an open form stays as it is.
      setLinkForm((open) =>
        open && !selectedText ? open : { selectedText, opening: (open?.opening ?? 0) + 1 },
      );
    } else if (format === 'code' || format === 'spoiler') editor.current?.wrapInline(format);
    else editor.current?.execInline(format);
  }, []);

  // Cancelling, Escape and adding all end here, so the focus returns to the text in each case.
  function closeLinkForm() {
    setLinkForm(null);
    editor.current?.focus();
  }

  // The suggestions get the typed text itself, since content in this closure is still the text
  // from before the keystroke. Blank text is stored like any other, but is not reported as typing.
  function onTyped(typed: Td.formattedText, caret: number) {
    draft.dispatch({ type: 'typed', content: typed });
    if (!isBlank(typed)) sender.actions.sendTyping();
    suggestions.onTyped(typed.text, caret);
  }

  function selectCommand(command: BotCommand) {
    // Only the typed start of a command is removed; a message that the user was writing stays.
    if (commands.isTyped) draft.dispatch({ type: 'typed', content: plainFormattedText('') });
    popup.close();
    // A command with a bot's username is turned into text and sent from here. One without goes to
    // the parent, and nothing is sent if the parent gave no handler.
    if (command.bot_username) void sender.sendBotCommand(botCommandText(command));
    else onSelectBotCommand?.(command);
  }

  // The order of the checks matters. Slow mode comes first, so it holds back commands as well as
  // messages. A typed "/start" goes through selectCommand if exactly one named bot has that
  // command; if two have it, exact is undefined and the text is sent as a message. With files
  // attached it is also a message, as selectCommand would leave the files behind. During an edit
  // no commands are offered and the countdown is 0, so sendMessage is reached.
  function send() {
    // Hiding the main button is not enough, because the send key calls this function too.
    if (!canSend) return;
    if (countdown > 0) slowModeNotice.show(true);
    else if (commands.exact && attachedFiles.length === 0) selectCommand(commands.exact);
    else void sender.sendMessage();
  }

  // While a voice note is recorded, the toolbar, the field and the attachments are unmounted, so
  // the editor ref may be null and calls through it must stay optional. The list opened by the
  // Menu button gives way to a suggestion list that takes the keys, so the two are not shown
  // together.
  return (
    <div className={styles.composer}>
      <div className={styles.above}>
        {linkForm && (
          <LinkForm
            key={linkForm.opening}
            selectedText={linkForm.selectedText}
            onClose={closeLinkForm}
            onAdd={(address, label) => {
              editor.current?.createLink(address, label);
              closeLinkForm();
            }}
          />
        )}
        {popup.open === 'commands' && !suggestions.keyed && (
          <BotCommandList commands={commands.matching} onSelect={selectCommand} />
        )}
        {popup.open === 'picker' && !voice.isRecording && (
          <PickerPopup
            chatId={chat.id}
            canSendMedia={isNewMessage && composer.canSendOtherMedia}
            editor={editor}
            toggle={pickerToggle}
            sender={sender}
            onClose={popup.close}
          />
        )}
        {suggestions.list}
      </div>
      <ComposerNotices
        countdown={slowModeNotice.shown ? countdown : 0}
        error={sendError.shown}
        onDismissError={sendError.clear}
      />

      <div className={classNames(styles.box, voice.isRecording && styles.recording)}>
        {voice.isRecording ? (
          <RecordingRow duration={voice.duration} onCancel={voice.cancel} onSend={() => void voice.send()} />
        ) : (
          <>
            <FormattingToolbar formats={formats} isLinkFormOpen={linkForm !== null} onApply={applyFormat} />
            <div className={styles.row}>
              {(offeredCommands.length > 0 || isMenuAwaited) && (
                <button
                  type="button"
                  className={classNames(styles.pill, isMenuAwaited && styles.awaited)}
                  aria-label="Bot menu"
                  aria-expanded={popup.open === 'commands'}
                  onClick={() => popup.toggle('commands')}
                >
                  Menu
                </button>
              )}
              {isNewMessage && (
                <AttachMenu
                  draft={draft}
                  canAttachFiles={composer.canAttachFiles}
                  pollAvailability={composer.pollAvailability}
                  sender={sender}
                  onFileChosen={focusMessageFieldSoon}
                />
              )}
              <RichTextArea
                ref={editor}
                className={styles.editor}
                value={content}
                textId={composer.textId}
                draft={draft}
                placeholder={isEditMode ? 'Edit message...' : 'Write a message...'}
                spellCheck={prefs.checkSpelling}
                autoCorrect={prefs.correctSpelling ? 'on' : 'off'}
                onChangeText={onTyped}
                onCaretChange={suggestions.onCaretChange}
                onActiveFormatsChange={setFormats}
                loadCustomEmojiPreview={loadCustomEmojiPreview}
                onKeyDown={(event) =>
                  handleComposerKeyDown(event, {
                    list: suggestions.keyed,
                    sendMode: prefs.sendMode,
                    isBlank: isBlank(content),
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
                aria-expanded={popup.open === 'picker'}
                onPointerOver={MediaPicker.preload}
                onClick={() => popup.toggle('picker')}
              >
                <Emoji size={20} />
              </button>
              {canSend && (
                <MainButton
                  countdown={countdown}
                  hasContent={hasContent}
                  isEditMode={isEditMode}
                  isBusy={Boolean(edit?.savingOver)}
                  onSend={send}
                  onRecord={() => void voice.start()}
                />
              )}
            </div>
            <AttachmentTray
              files={attachedFiles}
              onRemoveFile={(file) => draft.dispatch({ type: 'filesRemoved', files: [file] })}
            />
          </>
        )}
      </div>
    </div>
  );
}
