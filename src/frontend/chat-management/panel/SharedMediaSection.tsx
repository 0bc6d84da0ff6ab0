/*
 * Lists the kinds of media that a chat contains, each with its count, and opens a browser for the
 * kind that was clicked. Two hooks that take the chat id supply the counts and tell whether
 * counting is done; until then the section is marked as loading. The clicked kind is the only
 * state held here: setting it mounts the browser, and clearing it unmounts the browser.
 */
import { useState } from 'react';
import {
  Document,
  Gif,
  type IconComponent,
  ImageIcon,
  Link,
  Mic,
  Music,
  VideoLibrary,
} from '../../foundation/icons';
import { Awaited, SettingsCard, SettingsRow } from '../../foundation/ui';
import {
  SHARED_MEDIA_KINDS,
  SharedMediaBrowser,
  type SharedMediaKind,
  useIsSharedMediaCounted,
  useSharedMediaCounts,
} from '../../telegram/media';

/**
 * The Record type demands an entry for each kind, so a kind added to the union fails to compile
 * until it has a label and an icon here.
 */
const MEDIA_ROWS: Record<SharedMediaKind, { label: string; Icon: IconComponent }> = {
  photos: { label: 'Photos', Icon: ImageIcon },
  videos: { label: 'Videos', Icon: VideoLibrary },
  files: { label: 'Files', Icon: Document },
  links: { label: 'Shared Links', Icon: Link },
  voice: { label: 'Voice Messages', Icon: Mic },
  gifs: { label: 'GIFs', Icon: Gif },
  music: { label: 'Audio files', Icon: Music },
};

interface SharedMediaSectionProps {
  chatId: number;
  chatName: string;
  /** Whether the browser stays open on a click outside. */
  disableOutsideClose?: boolean;
}

/** A row for each kind of media shared in a chat, and the browser that the rows open. */
export function SharedMediaSection({ chatId, chatName, disableOutsideClose }: SharedMediaSectionProps) {
  const counts = useSharedMediaCounts(chatId);
  const isCounted = useIsSharedMediaCounted(chatId);
  const [openKind, setOpenKind] = useState<SharedMediaKind | null>(null);
  // Counts of photos 3, videos 0 and files 1 give rows for photos and files only, in the order of
  // SHARED_MEDIA_KINDS. If no kind is left, the card is omitted with its title.
  const kinds = SHARED_MEDIA_KINDS.filter((kind) => counts[kind] > 0);
  const close = () => setOpenKind(null);

  return (
    <Awaited isLoading={!isCounted}>
      {kinds.length > 0 && (
        <SettingsCard title="Media">
          {kinds.map((kind) => {
            const { label, Icon } = MEDIA_ROWS[kind];
            return (
              <SettingsRow
                key={kind}
                icon={<Icon />}
                label={label}
                value={counts[kind]}
                onClick={() => setOpenKind(kind)}
              />
            );
          })}
        </SettingsCard>
      )}
      {openKind && (
        <SharedMediaBrowser
          chatId={chatId}
          chatName={chatName}
          mediaType={openKind}
          totalCount={counts[openKind]}
          disableOutsideClose={disableOutsideClose}
          onClose={close}
        />
      )}
    </Awaited>
  );
}
