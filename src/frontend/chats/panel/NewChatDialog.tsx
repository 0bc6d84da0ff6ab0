/*
 * Supplies the shared creation dialog with the texts and the create function for a personal group
 * or channel. The kind selects an entry of `KINDS`, whose function reads the default auto-delete
 * time and then asks Telegram for the chat. The resulting id goes back to the dialog, and
 * `onCreated` runs on the way if the user is still there.
 */
import { whileUserStays } from '../../foundation/routes';
import { invokeOrThrow, readDefaultAutoDeleteTime } from '../../telegram/data';
import { CreateGroupChatDialog, findCreatedChat } from '../../workspace-kit/create-chat';
import type { NewChatKind } from './ChatListControls';

/**
 * The time is read first, so if that read fails, no chat is created.
 */
async function createGroup(title: string) {
  const message_auto_delete_time = await readDefaultAutoDeleteTime();
  return (await invokeOrThrow('createNewBasicGroupChat', { title, message_auto_delete_time })).chat_id;
}

/**
 * A channel is created as a supergroup with `is_channel` set. Its description goes into the same
 * request, which a basic group's request has no field for here.
 */
async function createChannel(title: string, description: string) {
  const chat = await invokeOrThrow('createNewSupergroupChat', {
    title,
    is_forum: false,
    is_channel: true,
    description,
    location: null,
    message_auto_delete_time: await readDefaultAutoDeleteTime(),
    for_import: false,
  });
  return chat.id;
}

const KINDS = {
  group: { title: 'New Group', description: 'Create a new group chat', create: createGroup },
  channel: { title: 'New Channel', description: 'Create a new channel', create: createChannel },
};

interface NewChatDialogProps {
  kind: NewChatKind;
  /** Not called for a user who has left the dialog and gone on. */
  onCreated(): void;
  onClose(): void;
}

/** Creates a group or channel that belongs to the user and not to a workspace. */
export function NewChatDialog({ kind, onCreated, onClose }: NewChatDialogProps) {
  const { title, description, create } = KINDS[kind];
  return (
    <CreateGroupChatDialog
      destination={kind}
      title={title}
      description={description}
      memberSelectionDescription={`Search and select members to add to this new ${kind}.`}
      onCreate={async (name, about) => {
        // This must be taken before the request starts; taken afterwards, it could not tell that
        // the user left during the wait.
        const stays = whileUserStays();
        const chatId = await create(name, about);
        // An id of 0 counts as a failure too, so `onCreated` does not clear the filters for a chat
        // that cannot be identified.
        if (!chatId) throw new Error('Chat creation returned no identity');
        if (stays()) onCreated();
        return { chatId };
      }}
      findCreated={findCreatedChat}
      onClose={onClose}
    />
  );
}
