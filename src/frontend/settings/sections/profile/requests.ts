import type * as Td from 'tdlib-types';
import { SerialLane } from '../../../../shared/concurrency';
import { useUserStore } from '../../../foundation/stores';
import { invokeOrThrow, lookupChat, workflow } from '../../../telegram/data';

export type Names = Pick<Td.user, 'first_name' | 'last_name'>;

function changeUser(fields: Partial<Td.user>): void {
  const { user, setUser } = useUserStore.getState();
  if (user) setUser({ ...user, ...fields });
}

/** Each request contains both names, so the requests run one after another. */
const nameChanges = new SerialLane();

/** Changes one of the names. The first name is required, so clearing it changes nothing. */
export const saveName = (field: keyof Names, typed: string) =>
  nameChanges.run(async () => {
    const { user } = useUserStore.getState();
    const name = typed.trim().replace(/\s+/g, ' ');
    if (!user || name === user[field] || (field === 'first_name' && !name)) return;
    const { first_name, last_name } = user;
    await invokeOrThrow('setName', { first_name, last_name, [field]: name });
    // Keep Telegram's own update if it has arrived meanwhile: it truncates long names.
    if (useUserStore.getState().user === user) changeUser({ [field]: name });
  });

/** Shows the colour at once, and reverts it if Telegram refuses. */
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

/** The new photo arrives with an update of the user. */
export const uploadPhoto = async (file: File) =>
  workflow('profilePhoto', { bytes: new Uint8Array(await file.arrayBuffer()), fileName: file.name });

export const saveBio = (bio: string) => invokeOrThrow('setBio', { bio });
export const saveBirthdate = (birthdate: Td.birthdate | null) => invokeOrThrow('setBirthdate', { birthdate });
export const savePersonalChat = (chatId: number) => invokeOrThrow('setPersonalChat', { chat_id: chatId });

/** Channels that cannot be read are left out. */
export async function readSuitableChannels(): Promise<Td.chat[]> {
  const { chat_ids } = await invokeOrThrow('getSuitablePersonalChats');
  const reads = await Promise.allSettled(chat_ids.map(lookupChat));
  return reads.flatMap((read) => (read.status === 'fulfilled' && read.value ? [read.value] : []));
}
