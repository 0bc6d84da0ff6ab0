/*
 * Edits a group's photo, name and description and lists the rows that lead to its other settings.
 * Typed texts go into a store keyed by chat id, and the fields show them in preference to
 * Telegram's values. Saving sends only what differs, then drops the draft and closes the view if
 * the user is still there. Cancelling drops the draft too, while a mere unmount keeps it.
 */
import { useEffect } from 'react';
import { Delete } from '../../foundation/icons';
import { useAsyncAction } from '../../foundation/kit';
import { whileUserStays } from '../../foundation/routes';
import { createStore } from '../../foundation/stores';
import { acceptTyped, FieldInput, SettingsCard, SettingsRow, TextArea } from '../../foundation/ui';
import { useFailureReport } from '../../telegram/content';
import { workflow } from '../../telegram/data';
import type { ShownGroup } from '../group-data';
import type { GroupSettingsViewKey } from '../group-settings';
import { Panel, SAMPLE_NAME_PLACEHOLDER } from '../panel';
import { GroupPhotoEditor } from './GroupPhoto';
import { MANAGE_ROWS } from './manageRows';

/** Telegram cuts off the rest without a word. */
const DESCRIPTION_LIMITS = { maxCharacters: 255 };

/**
 * An absent text was not touched, while an empty string is a text the user has cleared; the two
 * must not be mixed up.
 */
interface GroupTexts {
  title?: string;
  description?: string;
}

/**
 * What was typed and not saved yet, by chat. It outlives the panel, which closes when a notification opens another
 * chat. An absent text follows Telegram and is never sent.
 */
const useTypedTexts = createStore<Record<number, GroupTexts | undefined>>('account', () => ({}));
/**
 * One constant object, so `typed` stays the same between renders while there is no draft. It is
 * never put in the store, so the comparison after a save cannot match it.
 */
const UNTOUCHED: GroupTexts = {};

/** A basic group that becomes a supergroup is another chat, to which its texts move. */
function useTextsOfBasicGroup({ chat, fullInfo }: ShownGroup): void {
  // The chat id of a basic group is its negated group id, so 7 becomes -7. Zero, for a group that
  // was never upgraded, is no chat's id and finds no texts.
  const formerId = fullInfo?._ === 'supergroupFullInfo' ? -fullInfo.upgraded_from_basic_group_id : 0;
  const texts = useTypedTexts((byChat) => byChat[formerId]);
  useEffect(() => {
    if (!texts) return;
    // What was typed in the new chat wins: a former name and description merged with a new name
    // keep the new name and the old description. Clearing the former entry makes `texts`
    // undefined, so the effect does not move them twice.
    useTypedTexts.setState((byChat) => ({
      [formerId]: undefined,
      [chat.id]: { ...texts, ...byChat[chat.id] },
    }));
  }, [texts, formerId, chat.id]);
}

interface ManageGroupViewProps {
  group: ShownGroup;
  onOpenSettings(view: GroupSettingsViewKey): void;
  onDelete(): void;
  /** Returns to the information view. */
  onClose(): void;
}

/** Edits a group's photo, name and description, and links to its other settings. */
export function ManageGroupView({ group, onOpenSettings, onDelete, onClose }: ManageGroupViewProps) {
  const { chat, fullInfo, capabilities } = group;
  const { canChangeInfo } = capabilities;
  const report = useFailureReport();
  useTextsOfBasicGroup(group);
  const typed = useTypedTexts((texts) => texts[chat.id]) ?? UNTOUCHED;
  const { title, description } = typed;
  // Makes a new object on each change and keeps the other text; the comparison after a save
  // depends on that new identity.
  const type = (texts: GroupTexts) => useTypedTexts.setState({ [chat.id]: { ...typed, ...texts } });
  const forget = () => useTypedTexts.setState({ [chat.id]: undefined });
  const savedDescription = fullInfo?.description ?? '';
  // With `??` a cleared description stays empty instead of jumping back to the saved one. The
  // counter below spreads the text into code points, so 🎈 counts as 1 although its `length` is 2.
  const shownDescription = description ?? savedDescription;

  // If Telegram refuses, the view stays open with the entered text.
  const save = useAsyncAction(
    () => {
      // Begun before the request and asked once it has succeeded; the answer decides whether the
      // view closes.
      const stays = whileUserStays();
      // Undefined leaves a text as it is. That covers one that was never typed and one that was
      // typed back to its saved value.
      const saving = workflow('groupInfo', {
        chatId: chat.id,
        title: title === chat.title ? undefined : title,
        description: description === savedDescription ? undefined : description,
      });
      // The failure is handled here, so `onSuccess` runs in either case, and the view closes only
      // on a truthy result.
      return saving.then(
        () => {
          // Typing during the save replaces the stored object, so the comparison fails and the
          // newer text is kept as a draft.
          if (useTypedTexts.getState()[chat.id] === typed) forget();
          return stays();
        },
        report('[ManageGroupView] save error:', "Couldn't save the group"),
      );
    },
    { onSuccess: (mayClose) => mayClose && onClose() },
  );

  // Used by both Cancel and the panel's close button. Leaving by opening another chat does not
  // pass here, which is how a draft survives it.
  const leave = () => {
    forget();
    onClose();
  };

  return (
    <Panel
      tall
      name={chat.title}
      onClose={leave}
      form={{
        busy: save.busy,
        submitLabel: 'Save',
        submitDisabled: !canChangeInfo,
        onSubmit: () => save.run(),
        onCancel: leave,
      }}
    >
      <GroupPhotoEditor chat={chat} canChange={canChangeInfo} />
      <FieldInput
        fullWidth
        label="Group Name"
        placeholder={SAMPLE_NAME_PLACEHOLDER}
        disabled={!canChangeInfo}
        value={title ?? chat.title}
        data-unsaved={title !== undefined && title !== chat.title}
        onChange={(event) => type({ title: event.target.value })}
      />
      {/* Not a one-line field, which would drop the line breaks of a description. */}
      <TextArea
        fullWidth
        rows={2}
        label="Description (Optional)"
        placeholder={SAMPLE_NAME_PLACEHOLDER}
        disabled={!canChangeInfo || !fullInfo}
        value={shownDescription}
        counter={String(DESCRIPTION_LIMITS.maxCharacters - [...shownDescription].length)}
        data-unsaved={description !== undefined && description !== savedDescription}
        onChange={({ target }) =>
          type({ description: acceptTyped(target, shownDescription, DESCRIPTION_LIMITS) })
        }
      />
      {Object.entries(MANAGE_ROWS).map(([card, rows]) => {
        // A card without a matching row is left out altogether. "Delete Group" belongs to the
        // 'people' card, so it needs at least one other row there to be shown.
        const shown = rows.filter((row) => row.when(group));
        return (
          shown.length > 0 && (
            <SettingsCard key={card}>
              {shown.map(({ view, label, Icon, value, detail }) => (
                <SettingsRow
                  key={view}
                  icon={<Icon />}
                  label={label}
                  description={detail?.(group)}
                  value={value?.(group)}
                  onClick={() => onOpenSettings(view)}
                />
              ))}
              {card === 'people' && capabilities.isOwner && (
                <SettingsRow destructive icon={<Delete />} label="Delete Group" onClick={onDelete} />
              )}
            </SettingsCard>
          )
        );
      })}
    </Panel>
  );
}
