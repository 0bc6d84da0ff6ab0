import { randomBytes } from 'node:crypto';
import { parseRecord } from '../../shared/records';
import { idText, type Loose, type Td } from './td';

// Telegram numbers its files again at each start, so that an old number may mean another file. It starts once
// in a process; a stored number therefore names the process in which it holds.

const currentProcess = randomBytes(6).toString('base64url');

function toStoredFileId(id: unknown): string | null {
  const text = idText(id);
  return text && `${currentProcess}:${text}`;
}

/** The file's number, or null when it was stored by an earlier process. */
export function toFileId(stored: string | null): string | null {
  const [process, id] = stored?.split(':') ?? [];
  return process === currentProcess && id ? id : null;
}

/** The avatar of a chat or user as two columns: the number of its small file and where it lies on this machine. */
export function avatarColumns(photo: { small?: Loose<Td.file> } | null | undefined) {
  return {
    avatar_small_file_id: toStoredFileId(photo?.small?.id),
    avatar_small_local_path: photo?.small?.local?.path ?? null,
  };
}

/** A stored user as an earlier process described them, with the paths of their photos but without the old numbers. */
export function withoutPhotoNumbers(rawJson: string | null): string | null {
  const user = parseRecord(rawJson) as Loose<Td.user> | null;
  const photo = user?.profile_photo;
  if (!photo) return rawJson;
  const unnumbered = { ...photo, small: { ...photo.small, id: 0 }, big: { ...photo.big, id: 0 } };
  return JSON.stringify({ ...user, profile_photo: unnumbered });
}
