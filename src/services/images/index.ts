export { type ImageHeaderInfo, inspectImageHeader } from './header';
export { assertAvatarImageSize, maxAvatarImageBytes } from './limits';
export { encodeAsPng, prepareGroupPhoto, validateImage } from './photos';
