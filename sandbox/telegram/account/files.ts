import { existsSync, mkdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileBytes, type LookName, looks } from '../media/looks';
import { invalid } from '../refusal';
import type { Td } from '../td';

/** Where the bytes of a file come from: the sandbox generates them, or the program has sent them. */
type Source = { look: LookName; variant: number } | { path: string } | { photo: Buffer };

interface Entry {
  file: Td.file;
  source: Source;
  /** Set while the file is being downloaded. */
  download: { cancelled: boolean } | null;
}

export interface FileRoad {
  tell(update: Td.Update): void;
  /** Resolves when the transfer may proceed; rejects when it fails. */
  travel(): Promise<void>;
}

const nowhere: Td.localFile = {
  _: 'localFile',
  path: '',
  can_be_downloaded: true,
  can_be_deleted: false,
  is_downloading_active: false,
  is_downloading_completed: false,
  download_offset: 0,
  downloaded_prefix_size: 0,
  downloaded_size: 0,
};

const keptPhoto = { folder: 'profile_photos', extension: 'jpg' };

/** The number of progress updates of a download. */
const DOWNLOAD_STEPS = 4;

/** The files that the account knows. They are written to disk only when they are downloaded. */
export class Files {
  private entries = new Map<number, Entry>();
  private readonly byName = new Map<string, Entry>();

  constructor(private readonly road: FileRoad) {}

  /** The file of that look; the same variant is the same file. */
  add(look: LookName, variant: number): Td.file {
    const name = `${look}-${variant}`;
    return this.byName.get(name)?.file ?? this.enter(name, { look, variant }, looks[look].size, nowhere);
  }

  /** A file that the program sends. */
  upload(path: string): Td.file {
    if (!existsSync(path)) throw invalid('File not found');
    const { size, mtimeMs } = statSync(path);
    if (size === 0) throw invalid('File is empty');
    const name = `${path}-${mtimeMs}`;
    const known = this.byName.get(name);
    if (known) return known.file;
    return this.enter(name, { path }, size, {
      ...nowhere,
      path,
      can_be_downloaded: false,
      is_downloading_completed: true,
      downloaded_prefix_size: size,
      downloaded_size: size,
    });
  }

  /**
   * A picture for a profile or chat. Telegram keeps its own copy, so the sent file may be deleted at once.
   */
  keepPhoto(input: Td.InputFile$Input | undefined): Td.file {
    const file = this.resolve(input);
    const { source } = this.entry(file.id);
    if (!('path' in source)) return file;
    return this.enter(`kept-${this.entries.size}`, { photo: readFileSync(source.path) }, file.size, nowhere);
  }

  /** The file that a request names by id, by Telegram's permanent id or by its path. */
  resolve(input: Td.InputFile$Input | undefined): Td.file {
    if (input?._ === 'inputFileId') return this.get(input.id);
    if (input?._ === 'inputFileRemote') return this.byRemoteId(input.id);
    if (input?._ === 'inputFileLocal') return this.upload(input.path ?? '');
    throw invalid('Input file is not specified');
  }

  get(id: number | undefined): Td.file {
    return this.entry(id).file;
  }

  byRemoteId(remoteId = ''): Td.file {
    const entry = this.byName.get(remoteId.replace(/^sandbox-/, ''));
    if (!entry) throw invalid('Wrong remote file identifier specified');
    return entry.file;
  }

  /** Starts the download into the library's folder; `end` settles when it is over. */
  download(id: number | undefined, folder: string): { file: Td.file; end: Promise<void> } {
    const entry = this.entry(id);
    const { file } = entry;
    if (file.local.is_downloading_completed && !existsSync(file.local.path)) file.local = nowhere; // somebody removed it
    if (file.local.is_downloading_completed) return { file, end: Promise.resolve() };
    const running = entry.download;
    const end = running ? this.whenDone(entry) : this.transfer(entry, folder);
    end.catch(() => {}); // a caller that does not wait learns it from the update
    return { file, end };
  }

  cancelDownload(id: number | undefined): void {
    const entry = this.entry(id);
    if (!entry.download) return;
    entry.download.cancelled = true;
    entry.download = null;
    this.change(entry.file, { is_downloading_active: false });
  }

  delete(id: number | undefined): void {
    const { file, source } = this.entry(id);
    if ('path' in source || !file.local.is_downloading_completed) return;
    rmSync(file.local.path, { force: true });
    this.change(file, nowhere);
  }

  /** Gives every file the number of another one, as the library does whenever it starts. */
  renumber(): void {
    const reversed = [...this.entries.values()].reverse();
    this.entries = new Map(reversed.map((entry, place) => [place + 1, entry]));
    for (const [id, { file }] of this.entries) file.id = id;
  }

  /** Called when the device's folder was deleted with all its files. */
  forgetDownloads(): void {
    for (const { file, source } of this.entries.values()) if (!('path' in source)) file.local = nowhere;
  }

  downloaded(): { count: number; size: number } {
    const files = [...this.entries.values()].filter(({ file }) => file.local.is_downloading_completed);
    return { count: files.length, size: files.reduce((sum, { file }) => sum + file.size, 0) };
  }

  private entry(id: number | undefined): Entry {
    const entry = this.entries.get(id ?? 0);
    if (!entry) throw invalid('Invalid file identifier');
    return entry;
  }

  private enter(name: string, source: Source, size: number, local: Td.localFile): Td.file {
    const id = this.entries.size + 1;
    const file: Td.file = {
      _: 'file',
      id,
      size,
      expected_size: size,
      local,
      remote: {
        _: 'remoteFile',
        id: `sandbox-${name}`,
        unique_id: name,
        is_uploading_active: false,
        is_uploading_completed: true,
        uploaded_size: size,
      },
    };
    const entry = { file, source, download: null };
    this.byName.set(name, entry);
    this.entries.set(id, entry);
    return file;
  }

  private async transfer(entry: Entry, folder: string): Promise<void> {
    const { file, source } = entry;
    const download = { cancelled: false };
    entry.download = download;
    this.change(file, { is_downloading_active: true });
    try {
      if ('path' in source) throw invalid('File is gone from this device');
      const bytes = 'photo' in source ? source.photo : await fileBytes(source.look, source.variant);
      for (let step = 1; step < DOWNLOAD_STEPS && !download.cancelled; step += 1) {
        const size = Math.floor((bytes.length * step) / DOWNLOAD_STEPS);
        this.change(file, { downloaded_prefix_size: size, downloaded_size: size });
        await this.road.travel();
      }
      if (download.cancelled) throw invalid('Canceled');
      const { folder: kind, extension } = 'photo' in source ? keptPhoto : looks[source.look];
      const path = join(folder, kind, `${file.remote.unique_id}.${extension}`);
      mkdirSync(join(folder, kind), { recursive: true });
      await writeFile(path, bytes);
      if (download.cancelled) throw invalid('Canceled');
      this.change(file, {
        path,
        can_be_deleted: true,
        is_downloading_active: false,
        is_downloading_completed: true,
        downloaded_prefix_size: bytes.length,
        downloaded_size: bytes.length,
      });
    } catch (error) {
      if (!download.cancelled) this.change(file, { is_downloading_active: false });
      throw error;
    } finally {
      if (entry.download === download) entry.download = null;
    }
  }

  /** Settles when the running download has ended. */
  private async whenDone(entry: Entry): Promise<void> {
    while (entry.download) await new Promise((resolve) => setImmediate(resolve));
    if (!entry.file.local.is_downloading_completed) throw invalid('Canceled');
  }

  private change(file: Td.file, local: Partial<Td.localFile>): void {
    file.local = { ...file.local, ...local };
    this.road.tell({ _: 'updateFile', file });
  }
}
