import { type AttachmentKind, fileKindFromPath, fileNameOf } from '../../shared/attachment-kinds';
import type { Td } from '../../telegram/mirror';
import type { SendRequest } from '../../telegram/requests';

type Content = Td.InputMessageContent$Input;

const MAX_ALBUM_SIZE = 10;

interface KindRule {
  /** Kinds of the same album can be sent together; null is always sent alone. */
  album: 'media' | 'audio' | 'document' | null;
  contentOf(file: Td.InputFile$Input, caption: Td.formattedText, path: string): Content;
}

const kinds: Record<AttachmentKind, KindRule> = {
  photo: {
    album: 'media',
    contentOf: (photo, caption) => ({ _: 'inputMessagePhoto', photo, caption }),
  },
  animation: {
    album: null,
    contentOf: (animation, caption) => ({ _: 'inputMessageAnimation', animation, caption }),
  },
  video: {
    album: 'media',
    contentOf: (video, caption) => ({ _: 'inputMessageVideo', video, caption, supports_streaming: true }),
  },
  audio: {
    album: 'audio',
    contentOf: (audio, caption, path) => ({
      _: 'inputMessageAudio',
      audio,
      caption,
      title: fileNameOf(path).replace(/\.[^.]*$/, ''),
    }),
  },
  document: {
    album: 'document',
    contentOf: (document, caption) => ({ _: 'inputMessageDocument', document, caption }),
  },
};

const noCaption: Td.formattedText = { _: 'formattedText', text: '', entities: [] };

/** Some of a message's attachments may have arrived. */
export class PartialAttachmentSendError extends Error {
  constructor(
    readonly sentAttachmentCount: number,
    readonly totalAttachmentCount: number,
    readonly originalError: unknown,
  ) {
    const reason =
      originalError instanceof Error ? originalError.message : 'Unknown attachment send failure.';
    super(
      `${sentAttachmentCount} of ${totalAttachmentCount} attachments were accepted by Telegram before the send failed. ${reason}`,
    );
    this.name = 'PartialAttachmentSendError';
  }
}

/** The paths in their order, grouped into what one request can send: one path is a single, more are an album. */
export function groupCampaignAttachments(paths: readonly string[]): string[][] {
  const groups: string[][] = [];
  let openAlbum: KindRule['album'] = null;
  for (const path of paths) {
    const { album } = kinds[fileKindFromPath(path)];
    const open = groups.at(-1);
    if (open && album && album === openAlbum && open.length < MAX_ALBUM_SIZE) open.push(path);
    else groups.push([path]);
    openAlbum = album;
  }
  return groups;
}

/** Sends one content as a message, several as an album. */
export function sendContents(tdInvoke: SendRequest, chat_id: number, contents: Content[]): Promise<unknown> {
  return contents.length > 1
    ? tdInvoke('sendMessageAlbum', { chat_id, input_message_contents: contents })
    : tdInvoke('sendMessage', { chat_id, input_message_content: contents[0] });
}

/** The caption is sent with the first attachment. */
export async function sendAttachments(
  tdInvoke: SendRequest,
  chatId: number,
  paths: readonly string[],
  caption: Td.formattedText,
): Promise<void> {
  let sent = 0;
  for (const group of groupCampaignAttachments(paths)) {
    const contents = group.map((path, index) =>
      kinds[fileKindFromPath(path)].contentOf(
        { _: 'inputFileLocal', path },
        sent + index === 0 ? caption : noCaption,
        path,
      ),
    );
    try {
      await sendContents(tdInvoke, chatId, contents);
    } catch (error) {
      throw new PartialAttachmentSendError(sent, paths.length, error);
    }
    sent += group.length;
  }
}
