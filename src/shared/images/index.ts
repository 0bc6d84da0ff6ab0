/** Which images may be uploaded. Both halves check by these rules. */
export { type ImageHeaderInfo, inspectImageHeader } from './header';
export { assertImageSize, isWithinLimits, maxAvatarImageBytes, maxPixels } from './limits';
