import { codedError } from '../../shared/coded-error';
import type { Td } from '../mirror';
import type { SendRequest } from '../requests';

/** The number of custom emoji that Telegram returns at once. */
const MAX_AT_ONCE = 200;

interface Batch {
  ids: Set<string>;
  stickers: Promise<Map<string, Td.sticker>>;
}

/**
 * Fetches custom emoji, batching all that are wanted in one turn: a message full of them takes one request.
 */
export class CustomEmojiLoader {
  private batch: Batch | null = null;

  constructor(private readonly send: SendRequest) {}

  async load(customEmojiId: string): Promise<Td.sticker> {
    if (!this.batch || this.batch.ids.size === MAX_AT_ONCE) this.batch = this.begin();
    this.batch.ids.add(customEmojiId);
    const sticker = (await this.batch.stickers).get(customEmojiId);
    if (!sticker) throw codedError('EMOJI_UNAVAILABLE');
    return sticker;
  }

  private begin(): Batch {
    const ids = new Set<string>();
    const ask = async () => {
      await new Promise((resolve) => setImmediate(resolve));
      if (this.batch?.ids === ids) this.batch = null;
      const { stickers } = await this.send('getCustomEmojiStickers', { custom_emoji_ids: [...ids] });
      return new Map(stickers.map((sticker) => [customEmojiIdOf(sticker), sticker])); // in no particular order
    };
    return { ids, stickers: ask() };
  }
}

const customEmojiIdOf = ({ full_type }: Td.sticker) =>
  full_type._ === 'stickerFullTypeCustomEmoji' ? full_type.custom_emoji_id : '';
