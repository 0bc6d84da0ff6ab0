/*
 * Holds the form for creating or editing a folder: its name here, its chats and types through two
 * pickers that return a whole choice at a time. Submitting checks the form first and then runs one
 * action, which either creates the folder or reads it again and applies the user's edits to that
 * newer state. Loaded data may arrive after the user has begun typing, so it is merged into the
 * form instead of replacing it. The parent hears of the result before the dialog closes.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { changeOver, SingleFlight } from '../../../shared/concurrency';
import { mergeEdits } from '../../../shared/merge-edits';
import { type UserStays, whileUserStays } from '../../foundation/routes';
import { acceptTyped, Badge, Button, Dialog, FieldInput, Text } from '../../foundation/ui';
import {
  invokeCreateChatFolder,
  invokeEditChatFolder,
  invokeGetChatFolder,
  refusalSentence,
  TelegramRefusal,
} from '../../telegram/data';
import { useTelegramAction } from '../../telegram/dialogs';
import { FolderChatPicker } from './FolderChatPicker';
import styles from './FolderEditorDialog.module.css';
import {
  CHOICE_DESCRIPTIONS,
  type ChoiceMode,
  checkFolderForm,
  choiceSize,
  countCharacters,
  FOLDER_NAME_MAX_LENGTH,
  type FolderForm,
  folderOfForm,
  formOfFolder,
  withChoice,
} from './folderForm';

interface FolderEditorDialogProps {
  onClose: () => void;
  onFolderCreated?: (folder: { folderName: string; stays: UserStays }) => void;
  onFolderEdited?: (folder: { folderId: number; folderName: string }) => void;
  mode: 'create' | 'edit';
  /**
   * Needed in edit mode; saving throws without a number.
   */
  folderId?: number | null;
  /** The folder as loaded from Telegram. */
  folderData?: Td.chatFolder | null;
  /**
   * Blocks the picker buttons, but not the name field.
   */
  isLoadingFolderData?: boolean;
}

const NAME_LIMITS = { maxCharacters: FOLDER_NAME_MAX_LENGTH };

/** Whoever leaves the dialog while Telegram is silent, and creates the same folder again, gets one. */
const creations = new SingleFlight();

const MODE_TEXTS = {
  create: {
    title: 'Create Folder',
    description: 'Enter a name and choose which chats appear in this folder.',
    submit: 'Create Folder',
    busy: 'Creating...',
    failure: 'Failed to create folder',
  },
  edit: {
    title: 'Edit Folder',
    description: 'Edit the folder name and modify which chats appear in this folder.',
    submit: 'Save Changes',
    busy: 'Saving...',
    failure: 'Failed to edit folder',
  },
};

/**
 * Drives both the cards and the pickers. The literal types from "as const" let a side serve as a
 * key of the form and as the mode of its picker.
 */
const CARDS = [
  { side: 'include', heading: 'Included chats', counted: 'selected', button: 'Add chats' },
  { side: 'exclude', heading: 'Excluded chats', counted: 'excluded', button: 'Add exclusions' },
] as const;

export function FolderEditorDialog({
  onClose,
  onFolderCreated,
  onFolderEdited,
  mode,
  folderId,
  folderData,
  isLoadingFolderData = false,
}: FolderEditorDialogProps) {
  const texts = MODE_TEXTS[mode];
  // Null when creating, and also while the folder to edit hasn't arrived; submitting relies on
  // this to tell that it must wait.
  const read = (mode === 'edit' && folderData) || null;
  // The folder that the form was last filled from, which serves as the base for telling the user's
  // edits from loaded values.
  const [filledFrom, setFilledFrom] = useState(read);
  const [form, setForm] = useState(() => formOfFolder(read));
  const [nameError, setNameError] = useState<string>();
  // A single value for both sides, so at most one picker is open.
  const [openPicker, setOpenPicker] = useState<ChoiceMode | null>(null);
  // Sets state during rendering, so React renders again before anything outdated is painted.
  // Recording the folder in filledFrom ends this after one pass; without it the component would
  // render endlessly.
  if (read && read !== filledFrom) {
    setFilledFrom(read);
    // A name may have been typed before Telegram has answered.
    setForm(mergeEdits(formOfFolder(filledFrom), form, formOfFolder(read)));
  }

  // An edit merges three forms: the folder as loaded, the user's form and the folder as it is now.
  // The loaded one is the base, so what the user left untouched doesn't count as an edit. The
  // current folder is also passed to the conversion back.
  const save = useTelegramAction(
    async () => {
      const folderName = form.name.trim();
      if (mode === 'create') {
        // Taken before the request, so that it covers the whole wait; the parent can ask it
        // afterwards whether the user is still there.
        const stays = whileUserStays();
        const folder = folderOfForm(form);
        // The key is the complete folder as text: an identical form joins the request under way,
        // while any difference in name or choice starts its own.
        await creations.run(JSON.stringify(folder), () => invokeCreateChatFolder(folder));
        return onFolderCreated?.({ folderName, stays });
      }
      // Checks the type and not the truth of the value, so an id of 0 would pass while null and
      // undefined are stopped.
      if (typeof folderId !== 'number') throw new Error('There is no folder to edit');
      // Another device may have added chats since the folder was read.
      await changeOver(
        `folder ${folderId}`,
        () => invokeGetChatFolder(folderId),
        (now) =>
          invokeEditChatFolder(
            folderId,
            folderOfForm(mergeEdits(formOfFolder(read), form, formOfFolder(now)), now),
          ),
      );
      // Reached only when both the reading and the writing have succeeded.
      onFolderEdited?.({ folderId, folderName });
    },
    {
      scope: read,
      failed: texts.title,
      onSuccess: () => onClose(),
      // A refusal by Telegram is explained with its reason. Any other error, including the one
      // thrown above for a missing id, gets a general sentence without its internal text.
      describeError: (error) =>
        error instanceof TelegramRefusal
          ? `${texts.failure}: ${refusalSentence(error)}`
          : `${texts.failure}. Please try again.`,
    },
  );

  /** The change may have fixed what the error was about. */
  const change = (next: FolderForm) => {
    setForm(next);
    setNameError(undefined);
    save.setError(null);
  };

  // Both kinds of error are set anew on each attempt: a problem with the name alone clears the
  // dialog's error, and one with the form alone clears the name's.
  const submit = () => {
    // Without the loaded folder there is no base to merge from, and a form that is still unfilled
    // would be taken for the user's edits.
    if (mode === 'edit' && !read) return save.setError('Folder data is still loading. Please wait a moment.');
    const problem = checkFolderForm(form);
    setNameError(problem?.name);
    if (problem) save.setError(problem.form ?? null);
    else save.run();
  };

  return (
    <>
      <Dialog
        isOpen
        title={texts.title}
        description={texts.description}
        error={save.error}
        busy={save.busy || isLoadingFolderData}
        holdWhileBusy={save.busy || undefined}
        onClose={onClose}
        onSubmit={submit}
        submitLabel={texts.submit}
        busyLabel={save.busy ? texts.busy : 'Loading...'}
        submitDisabled={!form.name.trim()}
      >
        <FieldInput
          fullWidth
          label="Folder name"
          value={form.name}
          counter={`${countCharacters(form.name)}/${FOLDER_NAME_MAX_LENGTH} characters`}
          error={nameError}
          disabled={save.busy}
          readOnly={save.busy} // the name can be typed while the folder is being read
          onChange={({ target }) => change({ ...form, name: acceptTyped(target, form.name, NAME_LIMITS) })}
        />
        {CARDS.map(({ side, heading, counted, button }) => (
          <section key={side} className={styles.card}>
            <h3 className={styles.heading}>
              {heading}
              {choiceSize(form[side]) > 0 && (
                <Badge size="sm">{`${choiceSize(form[side])} ${counted}`}</Badge>
              )}
            </h3>
            <Text variant="details" color="secondary">
              {CHOICE_DESCRIPTIONS[side]}
            </Text>
            <Button
              size="sm"
              variant="secondary"
              className={styles.button}
              disabled={save.busy || isLoadingFolderData}
              onClick={() => setOpenPicker(side)}
            >
              {button}
            </Button>
          </section>
        ))}
      </Dialog>
      {CARDS.map(({ side }) => (
        <FolderChatPicker
          key={side}
          mode={side}
          open={openPicker === side}
          saved={form[side]}
          onSave={(choice) => change(withChoice(form, side, choice))}
          onClose={() => setOpenPicker(null)}
        />
      ))}
    </>
  );
}
