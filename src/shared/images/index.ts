/** Which images may be uploaded. Both halves check by these rules. */
export { type ImageHeaderInfo, inspectImageHeader } from './header';
export { assertImageSize, isWithinLimits, MAX_PIXELS as maxPixels, maxAvatarImageBytes } from './limits';
