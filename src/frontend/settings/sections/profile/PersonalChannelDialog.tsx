/*
 * Lets the user choose which of the suitable channels to show on the profile, or remove the
 * current one. A row and the Remove button both run the same `save` action, with a chat id or with
 * 0. Once Telegram has accepted the request, `onSaved` hands the id to the parent, which owns the
 * current value, and `onClose` then serves as the action's success callback. The buttons are
 * disabled while a save is running, so two choices cannot overlap.
 */
import { useState } from 'react';
import { AvatarTelegram } from '../../../foundation/avatars';
import { Channel } from '../../../foundation/icons';
import { useAsyncAction } from '../../../foundation/kit';
import { logged } from '../../../foundation/observability';
import { Badge, Button, Dialog, MemberRow } from '../../../foundation/ui';
import { ListStatus } from '../common/ListStatus';
import { REMOVE_FAILED, SAVE_FAILED, useReading } from '../common/reading';
import styles from '../common/sections.module.css';
import { readSuitableChannels, savePersonalChat } from './requests';

interface PersonalChannelDialogProps {
  /** 0 for none, here and in `onSaved`. */
  currentChatId: number;
  onSaved(chatId: number): void;
  onClose(): void;
}

export function PersonalChannelDialog({ currentChatId, onSaved, onClose }: PersonalChannelDialogProps) {
  const channels = useReading('PersonalChannelDialog: load failed', readSuitableChannels);
  const [isRemoving, setIsRemoving] = useState(false);
  const save = useAsyncAction(
    async (chatId: number) => {
      // The id 0 means removal, so `!chatId` is true for it. The state is set before the request,
      // so that the messages below already have the right wording when the outcome is reported.
      setIsRemoving(!chatId);
      await logged(`PersonalChannelDialog: ${chatId ? 'save' : 'remove'} failed`, () =>
        savePersonalChat(chatId),
      );
      // Comes after the awaited request, so that the parent does not show a channel that Telegram
      // has not yet accepted.
      onSaved(chatId);
    },
    {
      done: isRemoving ? 'Personal channel: removed' : 'Personal channel: saved',
      failed: 'Personal channel',
      describeError: isRemoving ? REMOVE_FAILED : SAVE_FAILED,
      onSuccess: onClose,
    },
  );
  return (
    <Dialog
      isOpen
      title="Personal channel"
      description="Choose a channel to show on your profile."
      onClose={onClose}
      error={save.error ?? (channels.error ? 'Failed to load channels.' : null)}
      actions={
        currentChatId !== 0 && (
          <Button variant="tertiary" disabled={save.busy} onClick={() => save.run(0)}>
            Remove
          </Button>
        )
      }
    >
      <ListStatus
        reading={channels}
        isEmpty={!channels.value?.length}
        icon={<Channel />}
        emptyText="You don't own any channels yet."
      />
      <div className={styles.rows}>
        {channels.value?.map((chat) => (
          <MemberRow
            key={chat.id}
            avatar={<AvatarTelegram chat={chat} size={40} />}
            name={chat.title}
            badges={chat.id === currentChatId && <Badge size="sm">Current</Badge>}
            disabled={save.busy}
            onClick={() => save.run(chat.id)}
          />
        ))}
      </div>
    </Dialog>
  );
}
