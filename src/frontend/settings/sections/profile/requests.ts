import type * as Td from 'tdlib-types';
import { guardSession, useUserStore } from '../../../foundation/stores';
import { invokeOrThrow, lookupChat, WorkflowError, workflow } from '../../../telegram/data';

export type Names = Pick<Td.user, 'first_name' | 'last_name'>;

function changeUser(fields: Partial<Td.user>): void {
  const { user, setUser } = useUserStore.getState();
  if (user) setUser({ ...user, ...fields });
}

export async function saveNames(names: Names): Promise<void> {
  const isCurrent = guardSession();
  await invokeOrThrow('setName', names);
  if (isCurrent()) changeUser(names);
}

/** Shows the colour at once, and takes it back when Telegram refuses. */
export async function saveNameColor(user: Td.user, accent_color_id: number): Promise<void> {
  changeUser({ accent_color_id });
  try {
    await invokeOrThrow('setAccentColor', {
      accent_color_id,
      background_custom_emoji_id: user.background_custom_emoji_id,
    });
  } catch (error) {
    changeUser({ accent_color_id: user.accent_color_id });
    throw error;
  }
}

export async function uploadPhoto(file: File): Promise<void> {
  const isCurrent = guardSession();
  const take = ({ user }: WorkflowError['result']) =>
    user && isCurrent() && useUserStore.getState().setUser(user);
  try {
    take(
      await workflow('profilePhoto', {
        bytes: new Uint8Array(await file.arrayBuffer()),
        fileName: file.name,
      }),
    );
  } catch (error) {
    if (error instanceof WorkflowError) take(error.result);
    throw error;
  }
}

export const saveBio = (bio: string) => invokeOrThrow('setBio', { bio });
export const saveBirthdate = (birthdate: Td.birthdate | null) => invokeOrThrow('setBirthdate', { birthdate });
export const savePersonalChat = (chatId: number) => invokeOrThrow('setPersonalChat', { chat_id: chatId });

/** A channel that cannot be read is left out. */
export async function readSuitableChannels(): Promise<Td.chat[]> {
  const { chat_ids } = await invokeOrThrow('getSuitablePersonalChats');
  const reads = await Promise.allSettled(chat_ids.map(lookupChat));
  return reads.flatMap((read) => (read.status === 'fulfilled' && read.value ? [read.value] : []));
}
