/*
 * Shows a place as a map picture that links to a map site at the same coordinates. A plain
 * location is the map alone in a bare bubble, while a venue puts its title and address above it in
 * a bubble of fixed width. Both use MapLink, which shows an icon and the coordinates if the
 * picture fails to load.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { buildValues } from '../../../shared/build-values';
import { Location } from '../../foundation/icons';
import { ExternalLink } from '../../foundation/ui';
import { mapTileUrl } from '../../telegram/media';
import { MessageBubble } from '../bubble';
import styles from './content.module.css';
import type { ContentProps } from './contentProps';

const MAP_ZOOM = 13;

export function LocationMessage(props: ContentProps<'messageLocation'>) {
  return (
    <MessageBubble {...props} isBare>
      <MapLink location={props.content.location} />
    </MessageBubble>
  );
}

export function VenueMessage(props: ContentProps<'messageVenue'>) {
  const { title, address, location } = props.content.venue;
  return (
    <MessageBubble {...props} width={280}>
      <div>
        <div className={styles.strong}>{title}</div>
        <div className={styles.secondary}>{address}</div>
      </div>
      <MapLink location={location} />
    </MessageBubble>
  );
}

function MapLink({ location: { latitude, longitude } }: { location: Td.location }) {
  const tile = mapTileUrl(latitude, longitude, MAP_ZOOM);
  // Holds the address of the tile that failed instead of a flag. If the location changes, the new
  // tile differs from this one and gets its own attempt.
  const [failedTile, setFailedTile] = useState<string>();
  return (
    <ExternalLink className={styles.map} href={`${buildValues.mapSiteUrl}/maps?q=${latitude},${longitude}`}>
      {tile === failedTile ? (
        <>
          <Location size={32} />
          {latitude.toFixed(5)}, {longitude.toFixed(5)}
        </>
      ) : (
        <img src={tile} alt="Location" onError={() => setFailedTile(tile)} />
      )}
    </ExternalLink>
  );
}
