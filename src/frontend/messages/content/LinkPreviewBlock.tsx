/*
 * Draws the card for a link in a message: site name, title, description and picture, all inside
 * one external link. The model decides what there is to show and how the picture is laid out; the
 * component loads the picture's file and places it. A click passes through confirmFirst, which
 * either lets the link act by itself or stops it and opens a dialog, whose confirmation then opens
 * the address.
 */
import { type MouseEvent, useState } from 'react';
import type * as Td from 'tdlib-types';
import { isLinkAddress } from '../../../shared/web-address';
import { classNames, ExternalLink } from '../../foundation/ui';
import { LinkConfirmDialog, linkPreviewNeedsConfirm } from '../../telegram/content';
import { openLink } from '../../telegram/media';
import styles from './LinkPreviewBlock.module.css';
import { buildLinkPreviewModel } from './linkPreviewModel';
import mediaStyles from './media.module.css';
import { hasArea, useMessageFile } from './mediaFrame';
import { Placeholder } from './mediaParts';

const RIGHT_BUTTON = 2;

interface LinkPreviewBlockProps {
  linkPreview: Td.linkPreview;
  /** A preview asks for confirmation if it leads elsewhere than the links in this text. */
  messageText: Td.formattedText;
}

export function LinkPreviewBlock({ linkPreview, messageText }: LinkPreviewBlockProps) {
  const model = buildLinkPreviewModel(linkPreview);
  // Called before the early return, since hooks must run in the same order on each render; without
  // a model or a picture it simply gets undefined.
  const { url: pictureUrl } = useMessageFile(model?.media?.file);
  const [isConfirming, setConfirming] = useState(false);
  if (!model) return null;

  // isPictureFirst counts only in the large layout. A small picture stands after the whole text
  // body either way.
  const { url, show_media_above_description: isPictureFirst } = linkPreview;
  const { siteName, title, description, media, layout } = model;
  const label = title || siteName || 'Link preview';

  // Serves click and auxclick alike, so a middle click asks too. The right button is let through,
  // because it asks for the context menu and not for the link. preventDefault cancels the link's
  // own action while the dialog waits for an answer.
  function confirmFirst(event: MouseEvent) {
    if (event.button === RIGHT_BUTTON || !linkPreviewNeedsConfirm(messageText, url)) return;
    event.preventDefault();
    setConfirming(true);
  }

  // Its space is reserved from the start, so that the row does not grow when the picture loads.
  const picture = media && (
    <span
      className={styles.picture}
      style={
        layout === 'large' && hasArea(media) ? { aspectRatio: `${media.width} / ${media.height}` } : undefined
      }
    >
      {pictureUrl ? (
        <img
          className={classNames(mediaStyles.fill, mediaStyles.crop)}
          src={pictureUrl}
          alt={label}
          decoding="async"
        />
      ) : (
        <Placeholder of={media.minithumbnail} />
      )}
    </span>
  );

  return (
    <>
      <ExternalLink
        className={styles.card}
        href={isLinkAddress(url) ? url : undefined}
        aria-label={`Link preview for ${label}`}
        data-layout={layout}
        onClick={confirmFirst}
        onAuxClick={confirmFirst}
      >
        <span className={styles.body}>
          {siteName && <span className={styles.site}>{siteName}</span>}
          {title && <span className={styles.title}>{title}</span>}
          {layout === 'large' && isPictureFirst && picture}
          {description && <span className={styles.description}>{description}</span>}
          {layout === 'large' && !isPictureFirst && picture}
        </span>
        {layout === 'small' && picture}
      </ExternalLink>
      {isConfirming && (
        <LinkConfirmDialog
          url={url}
          onCancel={() => setConfirming(false)}
          onOpen={() => {
            setConfirming(false);
            // The click that led here was cancelled, so the address has to be opened from code.
            openLink(url);
          }}
        />
      )}
    </>
  );
}
