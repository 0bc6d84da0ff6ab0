/*
 * Combines the uploads of several messages into one percentage. The files held by the messages are
 * the starting point, newer copies from `updateFile` replace them by file id, and the bytes of all
 * of them are summed before dividing, so a large file weighs more than a small one.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { useTelegramUpdate } from '../data';

interface UploadProgress {
  isUploading: boolean;
  /** Percent, a whole number. */
  progress: number;
}

/** The file that is uploaded when a message with this content is sent. */
function uploadFileOfContent(content: Td.MessageContent): Td.file | undefined {
  switch (content._) {
    case 'messagePhoto':
      // Takes the last entry of `sizes`; without sizes this is undefined, and the `?? []` in the
      // hook drops the message from the sum.
      return content.photo.sizes.at(-1)?.photo;
    case 'messageVideo':
      return content.video.video;
    case 'messageAnimation':
      return content.animation.animation;
    case 'messageDocument':
      return content.document.document;
    case 'messageAudio':
      return content.audio.audio;
    case 'messageVoiceNote':
      return content.voice_note.voice;
    case 'messageVideoNote':
      return content.video_note.video;
    default:
      return undefined;
  }
}

function bytesOf({ remote, expected_size, size }: Td.file) {
  const total = expected_size || size;
  // The expected size is an estimate that an upload can exceed.
  return { total, uploaded: remote.is_uploading_completed ? total : Math.min(remote.uploaded_size, total) };
}

/** The combined upload progress of the files of these messages. */
export function useUploadProgress(messages: readonly Pick<Td.message, 'content'>[]): UploadProgress {
  const given = messages.flatMap(({ content }) => uploadFileOfContent(content) ?? []);
  const [updated, setUpdated] = useState<Readonly<Record<number, Td.file>>>({});
  // A file that the messages already show as completed wins over a held update, so an older held
  // copy can't pull the progress back.
  const files = given.map((file) => (file.remote.is_uploading_completed ? file : (updated[file.id] ?? file)));
  const isPending = given.some(({ remote }) => !remote.is_uploading_completed);
  useTelegramUpdate('updateFile', isPending ? 'all' : null, ({ file }) => {
    // Updates for files of other messages are dropped, so they cause no redraw here.
    if (given.some(({ id }) => id === file.id)) setUpdated((held) => ({ ...held, [file.id]: file }));
  });

  const bytes = files.map(bytesOf);
  // For example, 30 of 100 bytes and 100 of 300 bytes give 130 / 400, shown as 33.
  const total = bytes.reduce((sum, file) => sum + file.total, 0);
  const uploaded = bytes.reduce((sum, file) => sum + file.uploaded, 0);
  return {
    isUploading: files.some(({ remote }) => remote.is_uploading_active && !remote.is_uploading_completed),
    progress: total > 0 ? Math.round((uploaded / total) * 100) : 0,
  };
}
