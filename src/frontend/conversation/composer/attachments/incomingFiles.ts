import { type AttachmentKind, fileKindFromPath } from '../../../../shared/attachment-kinds';
import { KeyedLanes } from '../../../../shared/concurrency';
import { logFailureAs } from '../../../foundation/observability';
import { guardSession } from '../../../foundation/stores';
import { attachmentFromPath, type ComposerAttachment } from '../../../telegram/content';
import { storePastedFile } from '../../../telegram/data';
import { addComposerAttachments } from './draftAttachments';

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

/** Files arrive in the order in which they were given, in the draft that they were given to. */
const queues = new KeyedLanes();

/** The name decides; the MIME type only where the name says no more than "document". */
function pastedFileKind(fileName: string, mimeType: string): AttachmentKind {
  const kind = fileKindFromPath(fileName);
  return kind === 'document' ? (KINDS_BY_MIME_TYPE[mimeType.toLowerCase()] ?? kind) : kind;
}

/** Lets the user choose a file. */
export function attachChosenFile(draftKey: string): void {
  enqueue(draftKey, 'Error attaching a file:', async () => {
    const path = await window.zulvo.files.openFile(undefined);
    return path ? attachmentFromPath(path) : null;
  });
}

/** A dropped file stays where it is, however large: the page is only granted its path. */
export function attachDroppedFiles(draftKey: string, files: readonly File[]): void {
  files.forEach((file, index) => {
    const fileName = file.name || `dropped_file_${Date.now()}_${index}`;
    enqueue(draftKey, 'Error handling dropped file:', async () =>
      describe(await window.zulvo.files.allowDroppedFile(file), fileName, file.type),
    );
  });
}

/** Attaches the clipboard's first file, else its first picture or video. Returns false when it has neither. */
export function attachClipboardMedia(draftKey: string, { files, items }: DataTransfer): boolean {
  const [file] = files;
  if (file) {
    attachCopy(draftKey, 'Error handling pasted file:', file, file.name || `pasted_file_${Date.now()}`);
    return true;
  }
  const item = [...items].find(({ type }) => /^(image|video)\//.test(type));
  const media = item?.getAsFile();
  if (!item || !media) return false;
  const [kind, subtype] = item.type.split('/');
  const fileName = `pasted_${kind}_${Date.now()}.${subtype || (kind === 'video' ? 'mp4' : 'png')}`;
  attachCopy(draftKey, 'Error handling pasted media:', media, fileName);
  return true;
}

function attachCopy(draftKey: string, failure: string, file: File, fileName: string): void {
  enqueue(draftKey, failure, async () => {
    const path = await storePastedFile(new Uint8Array(await file.arrayBuffer()), fileName);
    return describe(path, fileName, file.type);
  });
}

function describe(path: string | null, fileName: string, mimeType: string): ComposerAttachment | null {
  return path ? { path, fileName, fileType: pastedFileKind(fileName, mimeType), caption: '' } : null;
}

function enqueue(draftKey: string, failure: string, obtain: () => Promise<ComposerAttachment | null>): void {
  const inSession = guardSession();
  queues
    .run(draftKey, async () => {
      const attachment = await obtain();
      if (attachment && inSession()) addComposerAttachments(draftKey, [attachment]);
    })
    .catch(logFailureAs(failure));
}
