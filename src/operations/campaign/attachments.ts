import { type AttachmentKind, fileKindFromPath, fileNameOf } from '../../shared/attachment-kinds';
import type { Td } from '../../telegram/mirror';

/** Sends one request to Telegram. */
export type TdInvoke = (method: string, params?: Record<string, unknown>) => Promise<unknown>;

const LARGEST_ALBUM = 10;

interface KindRule {
  /** Kinds of the same album can be sent together; null is always sent alone. */
  album: 'media' | 'audio' | 'document' | null;
  /** The content, but for its file and its caption. */
  content: Record<string, unknown>;
}

const visual = {
  thumbnail: null,
  added_sticker_file_ids: [],
  width: 0,
  height: 0,
  show_caption_above_media: false,
  has_spoiler: false,
};

/** By the name of the content's field that holds the file. */
const kinds = {
  photo: {
    album: 'media',
    content: { _: 'inputMessagePhoto', ...visual, self_destruct_type: null },
  },
  animation: {
    album: null,
    content: { _: 'inputMessageAnimation', ...visual, duration: 0 },
  },
  video: {
    album: 'media',
    content: {
      _: 'inputMessageVideo',
      ...visual,
      duration: 0,
      supports_streaming: true,
      self_destruct_type: null,
    },
  },
  audio: {
    album: 'audio',
    content: { _: 'inputMessageAudio', album_cover_thumbnail: null, duration: 0, performer: '' },
  },
  document: {
    album: 'document',
    content: { _: 'inputMessageDocument', thumbnail: null, disable_content_type_detection: false },
  },
} satisfies Record<AttachmentKind, KindRule>;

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
    if (open && album && album === openAlbum && open.length < LARGEST_ALBUM) open.push(path);
    else groups.push([path]);
    openAlbum = album;
  }
  return groups;
}

function buildCampaignMessageContent(path: string, caption: Td.formattedText): object {
  const kind = fileKindFromPath(path);
  return {
    ...kinds[kind].content,
    ...(kind === 'audio' && { title: fileNameOf(path).replace(/\.[^.]*$/, '') }),
    [kind]: { _: 'inputFileLocal', path },
    caption,
  };
}

/** Sends one content as a message, several as an album. */
export function sendContents(tdInvoke: TdInvoke, chatId: number, contents: object[]): Promise<unknown> {
  const destination = { chat_id: chatId, reply_to: null, options: null };
  return contents.length > 1
    ? tdInvoke('sendMessageAlbum', { ...destination, input_message_contents: contents })
    : tdInvoke('sendMessage', { ...destination, reply_markup: null, input_message_content: contents[0] });
}

/** The caption goes on the very first attachment. */
export async function sendAttachments(
  tdInvoke: TdInvoke,
  chatId: number,
  paths: readonly string[],
  caption: Td.formattedText,
): Promise<void> {
  let sent = 0;
  for (const group of groupCampaignAttachments(paths)) {
    const contents = group.map((path, index) =>
      buildCampaignMessageContent(path, sent + index === 0 ? caption : noCaption),
    );
    try {
      await sendContents(tdInvoke, chatId, contents);
    } catch (error) {
      throw new PartialAttachmentSendError(sent, paths.length, error);
    }
    sent += group.length;
  }
}
