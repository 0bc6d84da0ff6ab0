/*
 * Creates a basic group or a channel in Telegram and gives the new chat's id to the shared
 * creation dialog. The kind picks both the title and the function that the dialog's onCreate runs.
 */
import { invokeOrThrow } from '../../telegram/data';
import { CreateGroupChatDialog } from '../../workspace-kit/create-chat';
import type { NewChatKind } from '../panel';

/**
 * Called with a name and a description like its counterpart for channels, but the description is
 * ignored.
 */
async function createGroup(title: string) {
  return (await invokeOrThrow('createNewBasicGroupChat', { title })).chat_id;
}

async function createChannel(title: string, description: string) {
  const chat = await invokeOrThrow('createNewSupergroupChat', {
    title,
    is_forum: false,
    is_channel: true,
    description,
    location: null,
    message_auto_delete_time: 0,
    for_import: false,
  });
  return chat.id;
}

const KINDS = {
  group: { title: 'New Group', create: createGroup },
  channel: { title: 'New Channel', create: createChannel },
};

/** Creates a group or a channel of the user's own, outside any workspace. */
export function NewChatDialog({ kind, onClose }: { kind: NewChatKind; onClose(): void }) {
  const { title, create } = KINDS[kind];
  return (
    <CreateGroupChatDialog
      title={title}
      memberSelectionDescription={`Search and select members to add to this new ${kind}.`}
      onCreate={async (name, description) => {
        const chatId = await create(name, description);
        // An id of 0 or undefined counts as a failure, so the dialog gets a rejection and not an
        // unusable identity.
        if (!chatId) throw new Error('Chat creation returned no identity');
        return { chatId };
      }}
      onClose={onClose}
    />
  );
}
