export interface PopoverPlacement {
  left: number;
  top: number;
  width: number;
  maxHeight: number;
}

/** Distance from the window's edges, in pixels. */
const MARGIN_PX = 12;
const MIN_WIDTH_PX = 320;
const MAX_HEIGHT_PX = 420;
/** Enough for the chosen options and a few more to choose from. */
const MIN_HEIGHT_PX = 300;
/** How far the pop-over rises above the field that it covers, in pixels. */
const RISE_PX = 4;

/** The position of a field's pop-over: over the field, or higher if there is too little room below. */
export function placeOverField(
  field: { left: number; top: number; width: number },
  viewport: { width: number; height: number },
): PopoverPlacement {
  const width = Math.max(field.width, MIN_WIDTH_PX);
  const left = Math.max(MARGIN_PX, Math.min(field.left, viewport.width - width - MARGIN_PX));
  const lowestTop = viewport.height - MARGIN_PX - MIN_HEIGHT_PX;
  const top = Math.max(MARGIN_PX, Math.min(field.top - RISE_PX, lowestTop));
  return { left, top, width, maxHeight: Math.min(MAX_HEIGHT_PX, viewport.height - top - MARGIN_PX) };
}

/** The position after the pop-over's upper part has grown: as far as there is room, what is below stays in place. */
export function raised(placement: PopoverPlacement, growth: number): PopoverPlacement {
  const top = Math.max(MARGIN_PX, placement.top - growth);
  return { ...placement, top, maxHeight: placement.maxHeight + placement.top - top };
}
