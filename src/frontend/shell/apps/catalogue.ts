/** The static content of the showcase screens. */
import type { ReactNode } from 'react';
import { nameMatcher } from '../../../shared/fold';

/**
 * Serves as a chip's label and as the marker that switches the category filter off. A listing
 * should not use it as its own category, because choosing it shows everything.
 */
export const ALL_CATEGORIES = 'All';

/** One of the design system's name colours. */
export type Tint = 'red' | 'green' | 'yellow' | 'blue' | 'purple' | 'pink' | 'cyan';

/**
 * The fields that filtering relies on. Each kind of listing extends them, and filterListings
 * returns the same kind that it was given.
 */
interface Listing {
  name: string;
  description: string;
  category: string;
}

interface AppListing extends Listing {
  /**
   * Must be unique, as it is the key of the app's tile.
   */
  id: string;
  tint: Tint;
  icon: ReactNode;
  /**
   * Handed over directly as the tile's click handler, so it is called without its object and must
   * not rely on 'this'.
   */
  open(): void;
}

export interface ChannelListing extends Listing {
  /**
   * Ready-made text such as '125.4K', shown as it is before the word 'members'; it cannot be
   * sorted or added up as a number.
   */
  members: string;
  verified: boolean;
  avatar: string;
  tint: Tint;
}

/**
 * The chips appear in this order.
 */
export const appCategories = [ALL_CATEGORIES, 'Communication', 'Settings', 'Media', 'Utilities'];
export const apps: readonly AppListing[] = [];

/**
 * Each entry after the first must equal the category of its channels to the letter. Categories are
 * plain strings, so the compiler does not notice a misspelling; the chip would just show no
 * channels.
 */
export const channelCategories = [ALL_CATEGORIES, 'Trading', 'DeFi', 'NFTs', 'News', 'Education', 'Gaming'];
/**
 * The name is the key of a channel's card, so no two channels may share one.
 */
export const channels: readonly ChannelListing[] = [
  {
    name: 'Crypto Whales Alert',
    description: 'Real-time alerts for large crypto transactions',
    members: '125.4K',
    category: 'Trading',
    verified: true,
    avatar: '🐋',
    tint: 'blue',
  },
  {
    name: 'DeFi Alpha Hunters',
    description: 'Early DeFi opportunities and yield farming strategies',
    members: '89.2K',
    category: 'DeFi',
    verified: true,
    avatar: '🚀',
    tint: 'pink',
  },
  {
    name: 'NFT Gems Daily',
    description: 'Discover upcoming NFT projects before they moon',
    members: '234.1K',
    category: 'NFTs',
    verified: true,
    avatar: '💎',
    tint: 'cyan',
  },
  {
    name: 'Crypto News 24/7',
    description: 'Breaking news and market updates around the clock',
    members: '456.8K',
    category: 'News',
    verified: true,
    avatar: '📰',
    tint: 'green',
  },
  {
    name: 'Trading Masterclass',
    description: 'Learn advanced trading strategies from experts',
    members: '67.5K',
    category: 'Education',
    verified: false,
    avatar: '📚',
    tint: 'yellow',
  },
  {
    name: 'GameFi Revolution',
    description: 'Play-to-earn games and metaverse updates',
    members: '178.9K',
    category: 'Gaming',
    verified: true,
    avatar: '🎮',
    tint: 'purple',
  },
];

/**
 * The constant assertion keeps each tint a literal; widened to string, it would not be accepted as
 * a Tint. A change starts with its sign, because the row's colour is chosen by it.
 */
export const products = [
  { name: 'Bitcoin BTC', symbol: 'BTC', price: '$67,340', change: '+2.4%', tint: 'yellow' },
  { name: 'Solana', symbol: 'SOL', price: '$142.80', change: '+4.94%', tint: 'purple' },
  { name: 'Ethereum', symbol: 'ETH', price: '$3,200', change: '+3.2%', tint: 'blue' },
] as const;

export const companies = [
  {
    name: 'Northquay',
    tagline: 'Trade with clarity',
    description: 'Spot markets with deep books and low fees.',
    picture: '📈',
    action: 'Start Trading',
    tint: 'blue',
  },
  {
    name: 'Pocketmint',
    tagline: 'An exchange in your pocket',
    description: 'Buy, swap and send from your phone.',
    picture: '📱',
    action: 'Download Now',
    tint: 'green',
  },
  {
    name: 'Vaultwren',
    tagline: 'Built for beginners',
    description: 'Your first coins, one step at a time.',
    picture: '🪙',
    action: 'Get Started',
    tint: 'purple',
  },
] as const;

/** The listings of a category whose name or description contains the search text. */
export function filterListings<Entry extends Listing>(
  listings: readonly Entry[],
  search: string,
  category: string,
): Entry[] {
  // Built once for each call and then used for every entry.
  const matches = nameMatcher(search);
  // The category is compared first, so the text is matched only for entries that can still pass:
  // 'DeFi' leaves one of the six channels to match, 'All' leaves all six. The order of the
  // catalogue is kept.
  return listings.filter(
    (entry) =>
      (category === ALL_CATEGORIES || category === entry.category) && matches(entry.name, entry.description),
  );
}
