/*
 * Turns a link preview from TDLib into the few things a card needs: texts, one still picture and a
 * layout. The preview's type decides where the picture comes from, and photos and clips are both
 * reduced to a file, a size and a miniature. The layout then depends on whether a picture was
 * found.
 */
import type * as Td from 'tdlib-types';
import { largestPhotoSize, type Size } from './mediaFrame';

interface LinkPreviewMedia extends Size {
  file: Td.file;
  minithumbnail?: Td.minithumbnail;
}

interface LinkPreviewModel {
  siteName: string;
  title: string;
  description: string;
  media?: LinkPreviewMedia;
  layout: 'small' | 'large' | 'none';
}

/**
 * Undefined without a photo or a usable size, so that a caller can go on to another source with
 * ??.
 */
function fromPhoto(photo: Td.photo | Td.chatPhoto | undefined): LinkPreviewMedia | undefined {
  const size = photo && largestPhotoSize(photo.sizes);
  return (
    size?.photo && {
      file: size.photo,
      width: size.width,
      height: size.height,
      minithumbnail: photo?.minithumbnail,
    }
  );
}

/**
 * Takes the clip's still thumbnail, not the clip's own file. The size comes from the thumbnail
 * too, but the miniature from the clip.
 */
function fromClip(clip: Td.video | Td.animation | undefined): LinkPreviewMedia | undefined {
  return clip?.thumbnail?.file && { ...clip.thumbnail, minithumbnail: clip.minithumbnail };
}

/** Previews whose picture is an avatar, and therefore always small. */
const AVATAR_TYPES = [
  'linkPreviewTypeChat',
  'linkPreviewTypeUser',
  'linkPreviewTypeChannelBoost',
  'linkPreviewTypeSupergroupBoost',
  'linkPreviewTypeVideoChat',
] as const;

/**
 * A type guard, so that the default case of pickLinkPreviewMedia may read type.photo.
 */
const hasAvatar = (
  type: Td.LinkPreviewType,
): type is Extract<Td.LinkPreviewType, { _: (typeof AVATAR_TYPES)[number] }> =>
  AVATAR_TYPES.some((name) => name === type._);

function pickLinkPreviewMedia(type: Td.LinkPreviewType): LinkPreviewMedia | undefined {
  switch (type._) {
    case 'linkPreviewTypePhoto':
    case 'linkPreviewTypeApp':
    case 'linkPreviewTypeArticle':
    case 'linkPreviewTypeWebApp':
      return fromPhoto(type.photo);
    case 'linkPreviewTypeVideo':
      // A cover is preferred; the video's thumbnail is used only if there is none.
      return fromPhoto(type.cover) ?? fromClip(type.video);
    case 'linkPreviewTypeAnimation':
      return fromClip(type.animation);
    case 'linkPreviewTypeEmbeddedAnimationPlayer':
    case 'linkPreviewTypeEmbeddedAudioPlayer':
    case 'linkPreviewTypeEmbeddedVideoPlayer':
      return fromPhoto(type.thumbnail);
    // Only the first item of an album is shown. In an empty album first is undefined, which passes
    // through fromClip and gives no picture.
    case 'linkPreviewTypeAlbum': {
      const [first] = type.media;
      return first?._ === 'linkPreviewAlbumMediaPhoto' ? fromPhoto(first.photo) : fromClip(first?.video);
    }
    default:
      return hasAvatar(type) ? fromPhoto(type.photo) : undefined;
  }
}

/** Undefined for a preview without anything to show. */
export function buildLinkPreviewModel(preview: Td.linkPreview): LinkPreviewModel | undefined {
  const media = pickLinkPreviewMedia(preview.type);
  // An empty site name is replaced by the displayed address, so a preview is dropped below only if
  // both are empty and there is no title, description or picture either.
  const siteName = preview.site_name || preview.display_url;
  const description = preview.description?.text ?? '';
  if (!siteName && !preview.title && !description && !media) return undefined;
  // An avatar stays small even if a large picture is asked for. Without a picture this value is
  // not used and the layout is 'none'.
  const size = preview.show_large_media && !hasAvatar(preview.type) ? 'large' : 'small';
  return { siteName, title: preview.title, description, media, layout: media ? size : 'none' };
}
