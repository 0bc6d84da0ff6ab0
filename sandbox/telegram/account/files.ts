import type { Td } from '../td';

/** Where the library keeps files of a kind, and what they are. */
export interface Look {
  folder: string;
  extension: string;
  /** In bytes; the made file is filled up to it, so that messages can name it before the file exists. */
  size: number;
}

export const looks = {
  portrait: { folder: 'profile_photos', extension: 'jpg', size: 12_000 },
  largePortrait: { folder: 'profile_photos', extension: 'jpg', size: 60_000 },
} satisfies Record<string, Look>;

export type LookName = keyof typeof looks;

interface Entry {
  file: Td.file;
  look: LookName;
  /** Files of one look with the same variant have the same picture or sound. */
  variant: number;
}

/** The files that the account knows. They exist on no disk before somebody downloads them. */
export class Files {
  private readonly entries = new Map<number, Entry>();
  private readonly ids = new Map<string, number>();

  add(look: LookName, variant: number): Td.file {
    const name = `${look}-${variant}`;
    const existing = this.ids.get(name);
    if (existing !== undefined) return this.entries.get(existing)!.file;
    const id = this.entries.size + 1;
    const { size } = looks[look];
    const file: Td.file = {
      _: 'file',
      id,
      size,
      expected_size: size,
      local: {
        _: 'localFile',
        path: '',
        can_be_downloaded: true,
        can_be_deleted: false,
        is_downloading_active: false,
        is_downloading_completed: false,
        download_offset: 0,
        downloaded_prefix_size: 0,
        downloaded_size: 0,
      },
      remote: {
        _: 'remoteFile',
        id: `sandbox-${name}`,
        unique_id: name,
        is_uploading_active: false,
        is_uploading_completed: true,
        uploaded_size: size,
      },
    };
    this.ids.set(name, id);
    this.entries.set(id, { file, look, variant });
    return file;
  }
}
