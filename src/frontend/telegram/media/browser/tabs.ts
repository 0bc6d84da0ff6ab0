/*
 * Defines the kinds of shared media in one table, from which the type of a kind and the list of
 * kinds are both derived. The satisfies clause checks the entries while keeping their literal
 * keys, so a new entry extends the type, and the compiler then demands it in records keyed by
 * kind.
 */
import type * as Td from 'tdlib-types';

interface SharedMediaTab {
  title: string;
  icon: string;
  layout: 'grid' | 'list';
  filter: Td.SearchMessagesFilter$Input;
}

/** The kinds of shared media, in the order in which their counts are requested. */
export const SHARED_MEDIA_TABS = {
  photos: { title: 'Photos', icon: '📷', layout: 'grid', filter: { _: 'searchMessagesFilterPhoto' } },
  videos: { title: 'Videos', icon: '🎥', layout: 'grid', filter: { _: 'searchMessagesFilterVideo' } },
  files: { title: 'Files', icon: '📄', layout: 'list', filter: { _: 'searchMessagesFilterDocument' } },
  links: { title: 'Shared Links', icon: '🔗', layout: 'list', filter: { _: 'searchMessagesFilterUrl' } },
  voice: {
    title: 'Voice Messages',
    icon: '🎤',
    layout: 'list',
    filter: { _: 'searchMessagesFilterVoiceAndVideoNote' },
  },
  gifs: { title: 'GIFs', icon: '🎬', layout: 'grid', filter: { _: 'searchMessagesFilterAnimation' } },
  music: { title: 'Audio Files', icon: '🎵', layout: 'list', filter: { _: 'searchMessagesFilterAudio' } },
} as const satisfies Record<string, SharedMediaTab>;

export type SharedMediaKind = keyof typeof SHARED_MEDIA_TABS;

/**
 * Object.keys is typed as plain strings, hence the cast. It returns these keys in the order of the
 * table.
 */
export const SHARED_MEDIA_KINDS = Object.keys(SHARED_MEDIA_TABS) as readonly SharedMediaKind[];
