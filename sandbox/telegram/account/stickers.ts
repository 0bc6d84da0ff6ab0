/*
 * Keeps a fixed catalogue of sticker sets and makes every sticker once, when the class is
 * constructed. The stickers live in one map by id, in the order of the catalogue, and the lookups
 * filter that map. Which sets are installed is separate, changeable state: set descriptions,
 * searches and `pick` read it at each call, so a change shows at once without rebuilding anything.
 */
import type { LookName } from '../media/looks';
import { invalid } from '../refusal';
import type { Td } from '../td';
import type { Files } from './files';

interface SetStory {
  id: string;
  name: string;
  title: string;
  look: LookName;
  emojis: string[];
  isCustomEmoji?: boolean;
  isInstalled: boolean;
}

const faces = ['😀', '😂', '😍', '😢', '😡', '👍', '🎉', '❤', '😴', '🤔', '🙏', '👋'];
const sets: SetStory[] = [
  {
    id: '7001',
    name: 'SandboxFaces',
    title: 'Round Faces',
    look: 'sticker',
    emojis: faces,
    isInstalled: true,
  },
  {
    id: '7002',
    name: 'SandboxBalls',
    title: 'Bouncing Balls',
    look: 'animatedSticker',
    emojis: faces.slice(0, 8),
    isInstalled: true,
  },
  {
    id: '7003',
    name: 'SandboxClips',
    title: 'Moving Colours',
    look: 'videoSticker',
    emojis: faces.slice(0, 4),
    isInstalled: true,
  },
  {
    id: '7004',
    name: 'SandboxMore',
    title: 'More Faces',
    look: 'sticker',
    emojis: faces,
    isInstalled: false,
  },
  {
    id: '7005',
    name: 'SandboxEmoji',
    title: 'Small Balls',
    look: 'animatedSticker',
    emojis: faces,
    isCustomEmoji: true,
    isInstalled: true,
  },
  {
    id: '7006',
    name: 'SandboxFlowers',
    title: 'Flowers',
    look: 'heavySticker',
    emojis: ['🌸', '🌼'],
    isInstalled: false,
  },
];

/**
 * Partial, because not every look is a sticker. A look used by a set above must have its format
 * here, since `make` asserts that it exists.
 */
const formats: Partial<Record<LookName, Td.StickerFormat>> = {
  sticker: { _: 'stickerFormatWebp' },
  animatedSticker: { _: 'stickerFormatTgs' },
  heavySticker: { _: 'stickerFormatTgs' },
  videoSticker: { _: 'stickerFormatWebm' },
};

/** The sticker sets of the sandbox, and the user's installed, recent and favourite ones. */
export class Stickers {
  /**
   * `readonly` fixes the array, not its contents; the same holds for the favourites and the
   * installed ids.
   */
  readonly recent: Td.sticker[] = [];
  readonly favorite: Td.sticker[] = [];
  readonly installedIds = new Set(sets.filter((set) => set.isInstalled).map(({ id }) => id));
  private readonly stickers = new Map<string, Td.sticker>();

  constructor(private readonly files: Files) {
    for (const set of sets) {
      for (const [place, emoji] of set.emojis.entries()) {
        const id = this.idOf(set, place);
        // The variant is unique while a set has at most 100 emojis: set 7001 starts at 700100, and
        // its place 100 would meet the first sticker of 7002.
        this.stickers.set(id, this.make(set, id, emoji, Number(set.id) * 100 + place));
      }
    }
    // Has to follow the loop, because `ofSet` reads the map that the loop fills.
    this.recent.push(...this.ofSet('7001').slice(0, 5));
    this.favorite.push(...this.ofSet('7002').slice(0, 2));
  }

  set(id: string | undefined): Td.stickerSet {
    // A missing id becomes the text "undefined", which matches no set, so it is refused like an
    // unknown one.
    const story = sets.find((set) => set.id === String(id));
    if (!story) throw invalid('STICKERSET_INVALID');
    const { title, name, emojis } = story;
    return {
      _: 'stickerSet',
      id: story.id,
      title,
      name,
      thumbnail_outline: undefined,
      is_owned: false,
      is_installed: this.installedIds.has(story.id),
      is_archived: false,
      is_official: false,
      sticker_type: story.isCustomEmoji ? { _: 'stickerTypeCustomEmoji' } : { _: 'stickerTypeRegular' },
      needs_repainting: false,
      is_allowed_as_chat_emoji_status: false,
      is_viewed: true,
      stickers: this.ofSet(story.id),
      emojis: emojis.map((emoji) => ({ _: 'emojis', emojis: [emoji] })),
    };
  }

  /**
   * Leaving out `isInstalled` gives both installed and other sets.
   */
  setInfos(isCustomEmoji: boolean, isInstalled?: boolean): Td.stickerSetInfo[] {
    return sets
      .filter((set) => (set.isCustomEmoji ?? false) === isCustomEmoji)
      .filter((set) => isInstalled === undefined || this.installedIds.has(set.id) === isInstalled)
      .map(({ id }) => {
        // The info is the full set without its two long lists; `_` is written after the spread to
        // replace the type name of the full set.
        const { stickers, emojis, ...set } = this.set(id);
        return { ...set, _: 'stickerSetInfo', size: stickers.length, covers: stickers.slice(0, 5) };
      });
  }

  /**
   * Works for custom emoji too, since their `custom_emoji_id` equals the sticker's id.
   */
  find(id: string): Td.sticker | undefined {
    return this.stickers.get(id);
  }

  /** Those for an emoji, or all when none is given. */
  search(emojis: string, isCustomEmoji: boolean, isInstalled?: boolean): Td.sticker[] {
    // `emojis` may hold several emojis in one string: a sticker matches when its own emoji occurs
    // anywhere in it.
    return [...this.stickers.values()].filter(
      (sticker) =>
        (sticker.full_type._ === 'stickerFullTypeCustomEmoji') === isCustomEmoji &&
        (isInstalled === undefined || this.installedIds.has(sticker.set_id) === isInstalled) &&
        (emojis === '' || emojis.includes(sticker.emoji)),
    );
  }

  /** One of the stickers that people send. */
  pick(choice: number): Td.sticker {
    // Limited to installed regular sets, at first 12 + 8 + 4 = 24 stickers, so choice 25 wraps
    // round to the second. At least one such set must be installed, and installing or removing
    // sets changes what a choice means.
    const regular = this.search('', false, true);
    return regular[choice % regular.length]!;
  }

  private ofSet(id: string): Td.sticker[] {
    return [...this.stickers.values()].filter((sticker) => sticker.set_id === id);
  }

  private idOf(set: SetStory, place: number): string {
    // Place 3 of set 7001 gives `7001003`.
    return `${set.id}${String(place).padStart(3, '0')}`;
  }

  /**
   * The thumbnail always uses the still look with the same variant, so animated and video stickers
   * have a still picture as well.
   */
  private make(
    { id: set_id, look, isCustomEmoji }: SetStory,
    id: string,
    emoji: string,
    variant: number,
  ): Td.sticker {
    const side = isCustomEmoji ? 100 : 512;
    return {
      _: 'sticker',
      id,
      set_id,
      width: side,
      height: side,
      emoji,
      format: formats[look]!,
      full_type: isCustomEmoji
        ? { _: 'stickerFullTypeCustomEmoji', custom_emoji_id: id, needs_repainting: false }
        : { _: 'stickerFullTypeRegular' },
      thumbnail: {
        _: 'thumbnail',
        format: { _: 'thumbnailFormatWebp' },
        width: 512,
        height: 512,
        file: this.files.add('sticker', variant),
      },
      sticker: this.files.add(look, variant),
    };
  }
}
