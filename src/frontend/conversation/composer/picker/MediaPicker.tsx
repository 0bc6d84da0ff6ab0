/*
 * Switches between the emoji, sticker and GIF tabs and passes each the same props. The chosen tab
 * is state, but the shown one is derived from it and from canSendMedia.
 */
import { memo, type Ref, useState } from 'react';
import { Tabs } from '../../../foundation/ui';
import { EmojiTab, type EmojiTabProps } from './EmojiTab';
import { GifsTab, type GifsTabProps } from './GifsTab';
import styles from './picker.module.css';
import { StickersTab, type StickersTabProps } from './StickersTab';

/**
 * Emoji must stay first, because the first entry alone is offered when media are not allowed.
 */
const TABS = [
  { id: 'emoji', label: 'Emoji' },
  { id: 'stickers', label: 'Stickers' },
  { id: 'gifs', label: 'GIFs' },
] as const;

export interface MediaPickerProps extends EmojiTabProps, StickersTabProps, GifsTabProps {
  /** If false, only emoji are offered. */
  canSendMedia?: boolean;
  /**
   * Read on mount only; a later change does not switch the tab.
   */
  initialTab?: (typeof TABS)[number]['id'];
  ref?: Ref<HTMLDivElement>;
}

/** The panel for emoji, stickers and GIFs. Only the visible tab is mounted and loads its content. */
export const MediaPicker = memo(function MediaPicker({
  canSendMedia = true,
  initialTab = 'emoji',
  ref,
  ...props
}: MediaPickerProps) {
  const [chosenTab, setChosenTab] = useState<string>(initialTab);
  // Overrides the choice without erasing it: with 'stickers' chosen, emoji show while canSendMedia
  // is false, and stickers return once it is true.
  const tab = canSendMedia ? chosenTab : 'emoji';
  return (
    <div ref={ref} role="dialog" aria-label="Emoji, stickers and GIFs" className={styles.picker}>
      <Tabs
        aria-label="Picker sections"
        className={styles.tabs}
        tabs={canSendMedia ? TABS : TABS.slice(0, 1)}
        activeTab={tab}
        onChange={setChosenTab}
      />
      <div role="tabpanel" id={`tabpanel-${tab}`} aria-labelledby={`tab-${tab}`} className={styles.panel}>
        {tab === 'emoji' && <EmojiTab {...props} />}
        {tab === 'stickers' && <StickersTab {...props} />}
        {tab === 'gifs' && <GifsTab {...props} />}
      </div>
    </div>
  );
});
