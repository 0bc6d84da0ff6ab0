// The parts of collectible gifts that a link preview shows.
import type { Td } from '../../td';

/**
 * Shared by both functions below, so that the upgraded gift names the auctioned one as the gift it
 * was made from. It is a string because a number of this size would lose its last digits in
 * JavaScript.
 */
const GIFT_ID = '5170233102089322756';
/**
 * Spread into both the plain gift's background and the upgraded gift's backdrop, which adds a
 * symbol colour of its own.
 */
const colors = { center_color: 0x5b8fd9, edge_color: 0x2d4f8e, text_color: 0xffffff };
/**
 * 15 per mille is 1.5 %. The model, the symbol and the backdrop all refer to this one object.
 */
const rarity: Td.UpgradedGiftAttributeRarity = { _: 'upgradedGiftAttributeRarityPerMille', per_mille: 15 };

/**
 * The caller gives the start in Unix seconds; the end of the auction is not part of the gift and
 * has to be set beside it.
 */
export function auctionedGift(sticker: Td.sticker, startDate: number): Td.gift {
  return {
    _: 'gift',
    id: GIFT_ID,
    publisher_chat_id: 0,
    sticker,
    star_count: 500,
    default_sell_star_count: 0,
    upgrade_star_count: 100,
    upgrade_variant_count: 40,
    has_colors: false,
    is_for_birthday: false,
    is_premium: false,
    auction_info: { _: 'giftAuction', id: 'HarbourLantern', gifts_per_round: 50, start_date: startDate },
    next_send_date: 0,
    background: { _: 'giftBackground', ...colors },
    first_send_date: 0,
    last_send_date: 0,
  };
}

/**
 * The number 12 appears in `name` as well, so the two have to change together, and it has to stay
 * within the 340 upgraded so far.
 */
export function upgradedGift(model: Td.sticker, symbol: Td.sticker): Td.upgradedGift {
  return {
    _: 'upgradedGift',
    id: '5170233102089322757',
    regular_gift_id: GIFT_ID,
    publisher_chat_id: 0,
    title: 'Harbour Lantern',
    name: 'HarbourLantern-12',
    number: 12,
    total_upgraded_count: 340,
    max_upgraded_count: 5000,
    is_burned: false,
    is_crafted: false,
    is_premium: false,
    is_theme_available: false,
    used_theme_chat_id: 0,
    owner_address: '',
    owner_name: 'A collector',
    gift_address: '',
    model: { _: 'upgradedGiftModel', name: 'Brass', sticker: model, rarity, is_crafted: false },
    symbol: { _: 'upgradedGiftSymbol', name: 'Anchor', sticker: symbol, rarity },
    backdrop: {
      _: 'upgradedGiftBackdrop',
      id: 1,
      name: 'Evening',
      colors: { _: 'upgradedGiftBackdropColors', ...colors, symbol_color: 0x1b3563 },
      rarity,
    },
    can_send_purchase_offer: false,
    craft_probability_per_mille: 0,
    value_currency: '',
    value_amount: 0,
    value_usd_amount: 0,
  };
}
