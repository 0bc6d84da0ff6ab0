import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { useTelegramUpdate } from '../data';

export interface UploadProgress {
  isUploading: boolean;
  /** Percent, a whole number. */
  progress: number;
}

/** The file that is uploaded when a message with this content is sent. */
function uploadFileOfContent(content: Td.MessageContent): Td.file | undefined {
  switch (content._) {
    case 'messagePhoto':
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

function progressOf(file: Td.file | undefined): UploadProgress {
  if (!file) return { isUploading: false, progress: 0 };
  if (file.remote.is_uploading_completed) return { isUploading: false, progress: 100 };
  const total = file.expected_size || file.size;
  // The expected size is an estimate, which an upload can pass.
  const progress = total > 0 ? Math.min(100, Math.round((file.remote.uploaded_size / total) * 100)) : 0;
  return { isUploading: file.remote.is_uploading_active, progress };
}

export function useUploadProgress(message: Pick<Td.message, 'content'>): UploadProgress {
  const file = uploadFileOfContent(message.content);
  const [updated, setUpdated] = useState<Td.file>();
  const isPending = file !== undefined && !file.remote.is_uploading_completed;
  useTelegramUpdate('updateFile', isPending ? { fileId: file.id } : null, (update) =>
    setUpdated(update.file),
  );
  return progressOf(isPending && updated?.id === file.id ? updated : file);
}
