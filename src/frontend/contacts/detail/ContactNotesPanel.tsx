/*
 * Lists a contact's notes, lets one of them be edited in place and offers a composer for new ones.
 * A note turns into an editor when `notes.edited` carries its id, so there is a single edit draft
 * for the whole list. Composer and inline editing share one controlled editor that hands back a
 * whole draft on each change, to `notes.setComposed` or `notes.setEdited`. Posting and saving are
 * left to `notes`, while deleting is passed up through `onDelete`. The limit on the number of
 * notes applies to each visibility separately.
 */
import { type ReactNode, useId, useLayoutEffect, useRef } from 'react';
import type { ContactNote } from '../../../shared/contact-records';
import { AvatarTelegram } from '../../foundation/avatars';
import { Delete, Document, Edit } from '../../foundation/icons';
import { type NoteDraft, useUserStore } from '../../foundation/stores';
import {
  Alert,
  Badge,
  Button,
  EmptyState,
  IconButton,
  Select,
  TextArea,
  type TextAreaProps,
} from '../../foundation/ui';
import {
  type ContactCapabilityState,
  countCodePoints,
  formatShortDate,
  permissionLock,
  useUserDisplayNames,
  WORKSPACE_MEMBER,
} from '../model';
import styles from './ContactNotesPanel.module.css';
import {
  type ContactNotes,
  isValidNote,
  MAX_NOTE_CODE_POINTS,
  MAX_NOTES_PER_VISIBILITY,
} from './useContactNotes';

/** From this many notes on, the composer shows the count against the limit. */
const SHOW_COUNT_FROM = 15;
const VISIBILITIES = [
  { value: 'shared', label: 'Shared' },
  { value: 'only_me', label: 'Only me' },
] as const;

interface NotesProps {
  notes: ContactNotes;
  capabilities: ContactCapabilityState;
  busy: boolean;
  onDelete(note: ContactNote): void;
}

export function ContactNotesPanel(props: NotesProps) {
  const { notes, capabilities, busy } = props;
  const { composed } = notes;
  const lock = permissionLock(capabilities);
  const names = useUserDisplayNames(notes.items.map((note) => note.authorTelegramUserId));
  // Follows the visibility chosen in the composer, and with it the counter and the Post button.
  // With 15 shared and 2 private notes, the counter shows for “Shared” and goes away on switching
  // to “Only me”.
  const count = notes.countOf(composed.visibility);
  // Capabilities count as loading too, because the empty text depends on `canAddNote`. Otherwise
  // “No notes yet” could appear before either is settled.
  const isLoading = notes.refreshing || capabilities.refreshing;
  const newNote = useRef<HTMLTextAreaElement>(null);
  const emptyText = capabilities.canAddNote ? 'No notes yet — add the first one.' : 'No notes yet.';
  return (
    <div className={styles.panel}>
      <div className={styles.notes}>
        {notes.items.map((note) => (
          <Note
            key={note.id}
            {...props}
            note={note}
            author={names.get(note.authorTelegramUserId) ?? WORKSPACE_MEMBER}
          />
        ))}
        {notes.items.length === 0 &&
          (isLoading ? (
            <EmptyState compact tone="loading" title="Loading notes…" />
          ) : (
            <EmptyState compact icon={<Document />} title={emptyText} />
          ))}
        {notes.failure && (
          <Alert
            severity="error"
            action={
              <Button variant="secondary" size="sm" onClick={notes.retry}>
                Retry loading notes
              </Button>
            }
          >
            {notes.failure}
          </Alert>
        )}
      </div>
      {capabilities.canAddNote && (
        <NoteEditor
          draft={composed}
          onChange={notes.setComposed}
          field={{ ref: newNote, placeholder: 'Add a note…', 'aria-label': 'Add a note', autoFocus: true }}
        >
          {count >= SHOW_COUNT_FROM && (
            <span
              className={styles.meta}
            >{`${count}/${MAX_NOTES_PER_VISIBILITY} ${composed.visibility === 'shared' ? 'shared' : 'private'}`}</span>
          )}
          <Button
            size="sm"
            title={lock.title}
            disabled={
              busy ||
              notes.isPosting ||
              lock.disabled ||
              !isValidNote(composed) ||
              count >= MAX_NOTES_PER_VISIBILITY
            }
            onClick={() => {
              newNote.current?.focus(); // the button is disabled until another note is written
              void notes.addNote();
            }}
          >
            Post
          </Button>
        </NoteEditor>
      )}
    </div>
  );
}

interface NoteProps extends NotesProps {
  note: ContactNote;
  author: string;
}

/**
 * Two sets of rights meet here. The note's own `capabilities` decide whether the Edit and Delete
 * buttons appear; the contact's, renamed to `rights`, decide through the lock whether they can be
 * used. Editing starts from a copy of the body and visibility, and `seen` keeps the body as it was
 * at that moment.
 */
function Note({ note, author, notes, capabilities: rights, busy, onDelete }: NoteProps) {
  const { id: noteId, body, visibility, capabilities } = note;
  // Null while another note is being edited, so this one stays in its read view.
  const edited = notes.edited?.noteId === noteId ? notes.edited : null;
  const bodyId = useId();
  // A change of visibility adds the note to the other group, so that group must have room. With
  // the shared notes at their limit, a private note switched to “Shared” cannot be saved, whereas
  // a note that is already shared can, as it is part of the count.
  const movesIntoFull =
    !!edited &&
    edited.visibility !== visibility &&
    notes.countOf(edited.visibility) >= MAX_NOTES_PER_VISIBILITY;
  const lock = permissionLock(rights);
  // The store's `user_id` is turned into a string because the author id is one; a strict
  // comparison of a number with a string would not match.
  const isOwn = useUserStore((state) => String(state.user_id) === note.authorTelegramUserId);
  return (
    <article className={styles.note}>
      <AvatarTelegram user_id={Number(note.authorTelegramUserId) || 0} size={48} />
      <div className={styles.content}>
        <header className={styles.byline}>
          <strong>{author}</strong>
          <span className={styles.meta}>
            · {formatShortDate(note.createdAt)}
            {note.updatedAt !== note.createdAt && ' · edited'}
          </span>
          {visibility === 'only_me' && (
            <Badge size="sm" variant="primary">
              Only me
            </Badge>
          )}
          <span className={styles.end}>
            {!edited && capabilities.canEdit && (
              <IconButton
                size="sm"
                {...lock}
                aria-label="Edit"
                aria-describedby={bodyId}
                onClick={() => notes.setEdited({ noteId, body, visibility, seen: body })}
              >
                <Edit />
              </IconButton>
            )}
            {!edited && capabilities.canDelete && (
              <IconButton
                size="sm"
                {...lock}
                aria-label="Delete"
                aria-describedby={bodyId}
                onClick={() => onDelete(note)}
              >
                <Delete />
              </IconButton>
            )}
          </span>
        </header>
        {edited ? (
          <NoteEditor
            draft={edited}
            onChange={(draft) => notes.setEdited({ ...edited, ...draft })}
            field={{ 'aria-label': 'Edit note', autoFocus: true }}
            mayBePrivate={isOwn}
            rewrittenText={notes.rewrittenText}
          >
            <Button size="sm" variant="secondary" onClick={() => notes.setEdited(null)}>
              Cancel
            </Button>
            <Button
              size="sm"
              disabled={busy || lock.disabled || !isValidNote(edited) || movesIntoFull}
              onClick={() => void notes.saveEditedNote()}
            >
              Save
            </Button>
          </NoteEditor>
        ) : (
          <p id={bodyId} className={styles.body} dir="auto">
            {body}
          </p>
        )}
      </div>
    </article>
  );
}

interface NoteEditorProps {
  draft: NoteDraft;
  onChange(draft: NoteDraft): void;
  /**
   * Spread before the editor's own props, so a `value`, `onChange`, `counter`, `dir` or
   * `fullWidth` given here is overridden. Use it for the label, placeholder, ref and focus.
   */
  field: TextAreaProps;
  /** Only its author can keep a note to themselves. */
  mayBePrivate?: boolean;
  /** What others have made of the note meanwhile. */
  rewrittenText?: string | null;
  /** The buttons. */
  children: ReactNode;
}

/**
 * The composer leaves out `mayBePrivate`, so “Only me” is open to new notes. For a colleague's
 * note that option is disabled unless the draft is private already, so that the current value
 * stays selectable. Once such a draft is switched to “Shared”, it cannot be switched back.
 */
function NoteEditor({
  draft,
  onChange,
  field,
  mayBePrivate = true,
  rewrittenText,
  children,
}: NoteEditorProps) {
  // The ref sits on the wrapper and the textarea is looked up inside it, which leaves `field.ref`
  // free for the caller; the composer uses that to focus its text. In the effect, -1 becomes the
  // largest unsigned number and the browser clamps it to the length of the text. The empty
  // dependency list matters: running again after each change would throw the caret to the end
  // while the user types in the middle.
  const editor = useRef<HTMLDivElement>(null);
  // The text goes on where it ends.
  useLayoutEffect(() => editor.current!.querySelector('textarea')!.setSelectionRange(-1, -1), []);
  return (
    <div ref={editor} className={styles.editor}>
      {rewrittenText && <Alert severity="warning">Changed meanwhile: “{rewrittenText}”</Alert>}
      <TextArea
        {...field}
        fullWidth
        dir="auto"
        value={draft.body}
        counter={`${countCodePoints(draft.body)}/${MAX_NOTE_CODE_POINTS}`}
        onChange={(event) => onChange({ ...draft, body: event.target.value })}
      />
      <div className={styles.byline}>
        <Select
          aria-label="Note visibility"
          options={VISIBILITIES.map((option) => ({
            ...option,
            disabled: option.value === 'only_me' && !mayBePrivate && draft.visibility !== 'only_me',
          }))}
          value={draft.visibility}
          onChange={(visibility) => onChange({ ...draft, visibility })}
        />
        <span className={styles.end}>{children}</span>
      </div>
    </div>
  );
}
