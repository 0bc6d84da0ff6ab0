import { useState } from 'react';
import type { ContactRecord } from '../../../shared/contact-records';
import {
  ChevronRight,
  Document,
  Gif,
  ImageIcon,
  Link,
  Mic,
  Music,
  VideoLibrary,
} from '../../foundation/icons';
import { classNames, ModalDialog } from '../../foundation/ui';
import { SharedMediaBrowser, type SharedMediaKind, useSharedMediaCounts } from '../../telegram/media';
import { usePrivateChats } from '../model';
import styles from './ContactDetailDrawer.module.css';

const ENTRIES = [
  { kind: 'photos', label: 'Photos', Icon: ImageIcon },
  { kind: 'videos', label: 'Videos', Icon: VideoLibrary },
  { kind: 'files', label: 'Files', Icon: Document },
  { kind: 'links', label: 'Shared Links', Icon: Link },
  { kind: 'voice', label: 'Voice Messages', Icon: Mic },
  { kind: 'gifs', label: 'GIFs', Icon: Gif },
  { kind: 'music', label: 'Audio files', Icon: Music },
] as const;

/** What the viewer and the contact have sent each other; nothing without a private chat. */
export function ContactMediaSection({ contact, dimmed }: { contact: ContactRecord; dimmed: boolean }) {
  const { telegramUserId } = contact;
  const chatId = usePrivateChats([telegramUserId]).has(telegramUserId) ? Number(telegramUserId) : null;
  const counts = useSharedMediaCounts(chatId);
  const [openKind, setOpenKind] = useState<SharedMediaKind | null>(null);
  const entries = ENTRIES.filter(({ kind }) => (counts[kind] ?? 0) > 0);
  if (chatId === null || entries.length === 0) return null;
  const close = () => setOpenKind(null);

  return (
    <section className={classNames(dimmed && styles.dimmed)}>
      <h3 className={styles.sectionTitle}>Media</h3>
      <div className={styles.card}>
        {entries.map(({ kind, label, Icon }) => (
          <button key={kind} type="button" className={styles.mediaEntry} onClick={() => setOpenKind(kind)}>
            <Icon size={18} />
            <span className={styles.grow}>{label}</span>
            <span className={styles.muted}>{counts[kind]}</span>
            <ChevronRight size={16} />
          </button>
        ))}
      </div>
      {openKind && (
        <ModalDialog isOpen onClose={close} title="Media">
          <SharedMediaBrowser
            chatId={chatId}
            chatName={contact.name}
            mediaType={openKind}
            totalCount={counts[openKind]}
            onClose={close}
          />
        </ModalDialog>
      )}
    </section>
  );
}
