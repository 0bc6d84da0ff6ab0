/** Shown under every picker of a photo or logo. */
export const IMAGE_UPLOAD_HINT = 'JPG, PNG, or WebP · Up to 5 MiB';
