import { type AttachmentKind, fileKindFromPath, fileNameOf } from '../../../../shared/attachment-kinds';
import { isWithinPhotoLimits, type MediaMeasures } from '../../../../shared/telegram-files';
import { logFailure } from '../../../foundation/observability';
import { guardSession } from '../../../foundation/stores';
import { attachmentFromPath, type ComposerAttachment } from '../../../telegram/content';
import { storePastedFile } from '../../../telegram/data';
import type { AwaitedFile, Draft } from '../drafts';
import { hasPastedText } from '../editor';
import type { RecordedVoiceNote } from '../voice';
import { allowPaths, reportNotAttached } from './draftAttachments';

const KINDS_BY_MIME_TYPE: Readonly<Record<string, AttachmentKind>> = {
  'image/gif': 'animation',
  'image/jpeg': 'photo',
  'image/jpg': 'photo',
  'image/png': 'photo',
  'image/webp': 'photo',
  'video/mp4': 'video',
  'video/quicktime': 'video',
  'video/webm': 'video',
  'video/x-m4v': 'video',
};

/** Determined by the file name; the MIME type is used only if the name gives no more than "document". */
function pastedFileKind(fileName: string, mimeType: string): AttachmentKind {
  const kind = fileKindFromPath(fileName);
  return kind === 'document' ? (KINDS_BY_MIME_TYPE[mimeType.toLowerCase()] ?? kind) : kind;
}

/** Lets the user choose a file. */
export async function attachChosenFile(draft: Draft): Promise<void> {
  const inSession = guardSession();
  const path = await window.zulvo.files.openFile(undefined);
  if (!path || !inSession()) return;
  attach(draft, 'Error attaching file:', { type: '' }, fileNameOf(path), async () => path);
}

/** A dropped file is not copied, however large: the page only receives permission for its path. */
export function attachDroppedFiles(draft: Draft, files: readonly File[]): void {
  files.forEach((file, index) => {
    const fileName = file.name || `dropped_file_${Date.now()}_${index}`;
    attach(draft, 'Error handling dropped file:', file, fileName, () =>
      window.zulvo.files.allowDroppedFile(file),
    );
  });
}

/**
 * Attaches the clipboard's first file, or else its first picture or video. Returns false if it has neither,
 * or if the picture only accompanies copied text, as some programs do.
 */
export function attachClipboardMedia(draft: Draft, data: DataTransfer): boolean {
  if (hasPastedText(data)) return false;
  const [file] = data.files;
  if (file) {
    attachCopy(draft, 'Error handling pasted file:', file, file.name || `pasted_file_${Date.now()}`);
    return true;
  }
  const item = [...data.items].find(({ type }) => /^(image|video)\//.test(type));
  const media = item?.getAsFile();
  if (!item || !media) return false;
  const [kind, subtype] = item.type.split('/');
  const fileName = `pasted_${kind}_${Date.now()}.${subtype || (kind === 'video' ? 'mp4' : 'png')}`;
  attachCopy(draft, 'Error handling pasted media:', media, fileName);
  return true;
}

function attachCopy(draft: Draft, failure: string, file: File, fileName: string): void {
  attach(
    draft,
    failure,
    file,
    fileName,
    async () =>
      // A file that was copied in a file manager stays where it is, however large.
      (await window.zulvo.files.allowDroppedFile(file)) ??
      storePastedFile(new Uint8Array(await file.arrayBuffer()), fileName),
  );
}

/**
 * Returns the place of a voice note among the draft's files, for as long as it is being stored. `isWhole` resolves once
 * its waveform has joined it.
 */
export function awaitVoiceNote(
  draft: Draft,
  finishing: Promise<RecordedVoiceNote | null>,
): { place: AwaitedFile; isWhole: Promise<void> } {
  const inSession = guardSession();
  const place = { awaitedId: crypto.randomUUID(), fileName: 'Voice message' };

  async function arrive(): Promise<void> {
    const note = await finishing;
    if (!inSession()) return;
    const { fileName, awaitedId } = place;
    if (!note) return draft.dispatch({ type: 'fileArrived', awaitedId, file: null });
    const { filePath: path, duration } = note;
    const voice = { duration, waveform: '' };
    const file: ComposerAttachment = { path, fileName, fileType: 'audio', caption: '', voice };
    allowPaths([file]);
    draft.dispatch({ type: 'fileArrived', awaitedId, file });
    const waveform = await note.waveform;
    draft.dispatch({ type: 'fileCompleted', file: { ...file, voice: { duration, waveform } } });
  }
  return { place, isWhole: arrive() };
}

/** Adds a voice note that was not sent. */
export function attachVoiceNote(draft: Draft, finishing: Promise<RecordedVoiceNote | null>): void {
  draft.dispatch({ type: 'filesAdded', files: [awaitVoiceNote(draft, finishing).place] });
}

/** Adds the file to the draft at once; its path is set when `obtainPath` has finished. */
function attach(
  draft: Draft,
  failure: string,
  { type }: Pick<File, 'type'>,
  fileName: string,
  obtainPath: () => Promise<string | null>,
): void {
  const inSession = guardSession();
  const awaitedId = crypto.randomUUID();
  draft.dispatch({ type: 'filesAdded', files: [{ awaitedId, fileName }] });
  void obtainPath()
    .catch((error) => {
      logFailure(failure, error);
      return null;
    })
    .then(async (path) => {
      const kind = pastedFileKind(fileName, type);
      const measures = path ? await window.zulvo.chats.media.measure({ path, kind }).catch(() => null) : null;
      const isEmpty = measures?.size === 0;
      const file =
        path && !isEmpty
          ? withMeasures({ ...attachmentFromPath(path), fileName, fileType: kind }, measures)
          : null;
      if (!inSession()) return;
      if (file) allowPaths([file]);
      else reportNotAttached(draft, `“${fileName}” ${isEmpty ? 'is empty' : "can't be attached"}.`);
      draft.dispatch({ type: 'fileArrived', awaitedId, file });
    });
}

/**
 * Sends a picture that Telegram would refuse as a photo, or that can't be read, as a file instead; adds a video's
 * duration and size.
 */
function withMeasures(file: ComposerAttachment, measures: MediaMeasures | null): ComposerAttachment {
  if (file.fileType === 'photo') {
    return measures && isWithinPhotoLimits(measures) ? file : { ...file, fileType: 'document' };
  }
  // A video that can't be measured is left to Telegram's judgement.
  if (file.fileType !== 'video' || !measures) return file;
  const { size: _size, ...video } = measures;
  return { ...file, video };
}
