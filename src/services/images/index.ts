export {
  assertImageSize,
  type ImageHeaderInfo,
  inspectImageHeader,
  maxAvatarImageBytes,
} from '../../shared/images';
export { encodeAsPng, prepareGroupPhoto, validateImage } from './photos';
