import { invokeOrThrow } from '../data';

/** The id of the person behind a username; undefined for a group, a channel or a name that nobody has. */
export async function findUserByUsername(username: string): Promise<number | undefined> {
  try {
    const { type } = await invokeOrThrow('searchPublicChat', { username });
    return type._ === 'chatTypePrivate' ? type.user_id : undefined;
  } catch {
    return undefined; // anybody can type an "@"
  }
}
