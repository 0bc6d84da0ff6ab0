import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { useFollow } from '../../foundation/kit';
import { logged } from '../../foundation/observability';
import { useFailureReport } from '../../telegram/content';
import {
  invokeCreatePrivateChat,
  invokeOrThrow,
  lookupUserFullInfo,
  onProjectionChange,
  onTelegramUpdate,
  setChatMuted,
  TelegramRefusal,
} from '../../telegram/data';

/** The current state of a Telegram user, and the available actions. A failed action changes nothing. */
export interface UserProfile {
  user: Td.user;
  /** Undefined while it is loading; null if there is none, or none could be read. */
  bio: Td.formattedText | null | undefined;
  /** The private chat; null until it is known. */
  chatId: number | null;
  isMuted: boolean;
  isBlocked: boolean;
  /** Does nothing until the private chat is known. */
  setMuted(isMuted: boolean): void;
  setBlocked(isBlocked: boolean): void;
  /** Adds or renames the contact; resolves when Telegram has responded, even with an error. */
  saveContact(firstName: string, lastName: string): Promise<void>;
  deleteContact(onDeleted?: () => void): void;
}

/** The calling component must be keyed by the user's id, so that no state carries over to another user. */
export function useUserProfile(given: Td.user): UserProfile {
  const user_id = given.id;
  const report = useFailureReport();

  const fresh = useFollow(user_id, {
    subscribe: ({ refresh }) => onProjectionChange({ usersChanged: user_id }, refresh),
    read: () => invokeOrThrow('getUser', { user_id }),
  });
  const { value: chat } = useFollow(user_id, {
    read: () => logged('Error creating/getting private chat:', () => invokeCreatePrivateChat(user_id)),
  });
  const fullInfo = useFollow<Td.userFullInfo>(user_id, {
    subscribe: ({ push }) =>
      onTelegramUpdate('updateUserFullInfo', { userId: user_id }, (update) => push(update.user_full_info)),
    read: () => logged('Error loading user full info:', () => lookupUserFullInfo(user_id)),
  });

  const [muted, setMuted] = useState<boolean>();
  const [blocked, setBlocked] = useState<boolean>();
  // An accepted change is shown until Telegram sends a newer version of the user.
  const [patch, setPatch] = useState<{ base: Td.user; changes: Partial<Td.user> }>();
  const base = fresh.value ?? given;
  const user = patch?.base === base ? { ...base, ...patch.changes } : base;

  return {
    user,
    bio: fullInfo.loading ? undefined : (fullInfo.value?.bio ?? null),
    chatId: chat?.id ?? null,
    isMuted: muted ?? (chat?.notification_settings?.mute_for ?? 0) > 0,
    isBlocked: blocked ?? chat?.block_list?._ === 'blockListMain',

    setMuted(isMuted) {
      if (!chat) return;
      setChatMuted(chat.id, isMuted).then(
        () => setMuted(isMuted),
        report('Failed to update notification settings:', "Couldn't change the notifications"),
      );
    },

    setBlocked(isBlocked) {
      invokeOrThrow('setMessageSenderBlockList', {
        sender_id: { _: 'messageSenderUser', user_id },
        block_list: isBlocked ? { _: 'blockListMain' } : null,
      }).then(
        () => setBlocked(isBlocked),
        report('Error changing the block list:', `Couldn't ${isBlocked ? 'block' : 'unblock'} the user`),
      );
    },

    saveContact: (first_name, last_name) =>
      invokeOrThrow('addContact', {
        user_id,
        contact: { _: 'importedContact', phone_number: user.phone_number ?? '', first_name, last_name },
        share_phone_number: false,
      }).then(
        () => setPatch({ base, changes: { first_name, last_name, is_contact: true } }),
        (error) => {
          const logLine = error instanceof TelegramRefusal ? 'addContact failed:' : 'Error editing contact:';
          report(logLine, "Couldn't save the contact")(error);
        },
      ),

    deleteContact(onDeleted) {
      invokeOrThrow('removeContacts', { user_ids: [user_id] }).then(
        () => {
          setPatch({ base, changes: { is_contact: false } });
          onDeleted?.();
        },
        report('Error deleting contact:', "Couldn't delete the contact"),
      );
    },
  };
}
