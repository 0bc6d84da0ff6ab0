/*
 * Renders the import picker as a thin view over `useContactImport`. The hook takes the workspace
 * and the availability and returns the state to show, together with `flow`, whose methods receive
 * what the user does: adding, removing, sharing, submitting and retrying. Selected people come
 * back as `items`, so a click shows up in the columns after the state has changed. Submit and
 * Retry pass `onClose` on as the callback for a finished import, so the dialog stays open while
 * people who failed still need attention.
 */
import type * as Td from 'tdlib-types';
import type { ContactImportAvailability } from '../../../shared/people-directory';
import { AvatarTelegram } from '../../foundation/avatars';
import { formatCount } from '../../foundation/format';
import { Alert, Button, MemberRow, PickerDialog, Select, TwoColumnPicker } from '../../foundation/ui';
import { parseRawJson } from '../../telegram/data';
import { formatUsername } from '../model';
import { type Person, WAITING } from './contactImport';
import styles from './ImportContactsDialog.module.css';
import { useContactImport } from './useContactImport';

const TITLE = 'Import Contacts';
/**
 * The values are the sharing modes stored with each selected person. `ContactImport.add` starts
 * people with `workspace`, so a new selection shows "Shared".
 */
const SHARING_OPTIONS = [
  { value: 'workspace', label: 'Shared' },
  { value: 'private', label: 'Private' },
] as const;

export interface ImportContactsDialogProps {
  organizationId: string;
  /**
   * Null while the availability is unknown; the dialog then depends on `model.loaded` or a denied
   * access before it shows an error.
   */
  presentation: ContactImportAvailability | null;
  onClose(): void;
}

export function ImportContactsDialog({ organizationId, presentation, onClose }: ImportContactsDialogProps) {
  const model = useContactImport(organizationId, presentation);
  const { flow, items, accessDenied, isAddingAll, notice } = model;
  // An error is held back during an import and before there is anything to judge it by. With
  // `presentation` null, nothing loaded and access not denied, it stays hidden and the list's
  // empty text speaks instead. Once `canSubmit` is true, a first load that fails is shown although
  // `loaded` is still null.
  const showsError = !model.saving && (accessDenied || model.loaded || presentation?.canSubmit);
  const error = showsError ? model.error : null;
  // A `refreshing` read does not count as loading, because the previous list is still on screen.
  const isLoading = model.reading === 'loading' || model.readiness === 'loading';
  const emptyText = isLoading ? 'Loading Telegram contacts…' : 'No new contacts found.';
  const submitLabel = items.length > 0 ? `Import ${formatCount(items.length, 'Contact')}` : TITLE;

  // Shown on the submit button during an import. `model.progress` is null until the first batch
  // report arrives, hence the general text; being offline takes precedence over the last count.
  const progress = model.online ? (model.progress ?? 'Importing…') : WAITING;

  // Ids are strings throughout the import state, while the avatar takes a number. Filtering the
  // detail parts keeps the separator from appearing when either the reason or the username is
  // absent.
  const renderPerson = (person: Person) => (
    <MemberRow
      className={styles.person}
      avatar={
        <AvatarTelegram
          user={parseRawJson<Td.user>(person.profile?.rawJson)}
          user_id={Number(person.telegramUserId)}
          size={34}
        />
      }
      name={person.name}
      detail={[person.disabledReason, formatUsername(person.username)].filter(Boolean).join(' · ')}
    />
  );
  // Candidates that have not been selected carry no sharing mode, so they get no control. It is
  // disabled during Add All because the selection ignores changes while that runs.
  const renderSharing = (person: Person) =>
    person.sharingMode && (
      <span className={styles.sharing}>
        <Select
          fullWidth
          aria-label={`Sharing for ${person.name}`}
          options={SHARING_OPTIONS}
          value={person.sharingMode}
          disabled={isAddingAll}
          onChange={(mode) => flow.setSharing(mode, person.telegramUserId)}
        />
      </span>
    );

  // The "Set all" control calls `setSharing` without a user id, which applies the mode to
  // everybody selected. Choosing people also requires a complete count, whereas submitting depends
  // on `canSubmit` alone. Retry is left out when access is denied.
  return (
    <PickerDialog onClose={onClose} title={TITLE} description="Import Telegram contacts into the workspace">
      <TwoColumnPicker<Person>
        title={TITLE}
        description="Organize your DMs by importing contacts to the workspace"
        descriptionAside={
          <Select
            aria-label="Set sharing for all"
            placeholder="Set all…"
            options={SHARING_OPTIONS}
            value=""
            disabled={items.length === 0 || isAddingAll}
            onChange={(mode) => flow.setSharing(mode)}
          />
        }
        availableItems={model.available}
        existingItems={model.unavailable}
        selectedItems={items}
        getItemKey={(person) => person.telegramUserId}
        getItemName={({ name }) => name}
        renderItem={renderPerson}
        renderSelectedControl={renderSharing}
        availableLabel="Available Contacts"
        selectedLabel="Selected Contacts"
        searchQuery={model.search}
        onSearchChange={model.setSearch}
        searchPlaceholder="Search contacts"
        onAddItem={(person) => flow.add([person])}
        onRemoveItem={(person) => flow.remove(person.telegramUserId)}
        onAddAll={() => flow.addAll()}
        addAllRequiresSearch
        isAddingAll={isAddingAll}
        onRemoveAll={() => flow.removeAll()}
        isSelectionDisabled={!model.canSubmit || model.countIncomplete}
        availableCountIncomplete={model.countIncomplete}
        virtualizeAvailableItems
        onSubmit={() => void flow.submit(onClose)}
        submitButtonLabel={model.saving ? progress : submitLabel}
        isSubmitDisabled={!model.canSubmit}
        availableEmptyMessage={accessDenied ? 'Contacts unavailable for this workspace.' : emptyText}
        selectedEmptyMessage="Click people on the left to add them"
        isSubmitting={model.saving}
      >
        {(notice || error) && (
          <div className={styles.status}>
            {notice && <Alert>{notice}</Alert>}
            {error && (
              <Alert
                severity="error"
                action={
                  !accessDenied && (
                    <Button size="sm" variant="secondary" onClick={() => void flow.retry(onClose)}>
                      Retry
                    </Button>
                  )
                }
              >
                <div className={styles.error}>{error}</div>
              </Alert>
            )}
          </div>
        )}
      </TwoColumnPicker>
    </PickerDialog>
  );
}
