/*
 * Renders the appearance page of the settings, where only the chat bubble switch can be changed.
 * Wallpaper, name colour, text size and auto-night mode appear greyed or disabled. The component
 * keeps no state of its own: it reads the values from the appearance store, and the bubble switch
 * writes back through `setPref`.
 */
import { classNames, SettingsCard, SettingsRow, Slider, SwitchRow } from '../../foundation/ui';
import { useAppearanceStore } from '../../telegram/preferences';
import styles from './common/sections.module.css';

/**
 * Each string is both the background of a dot and its React key, so the entries must differ.
 */
const SAMPLE_COLORS = ['var(--color-name-blue)', 'var(--color-name-pink)'];
/**
 * Fills the handler props of the disabled controls, which show a value but change nothing.
 */
const notOffered = () => {};

export function AppearanceSettings() {
  const { bubbleMode, textSize, autoNightMode, setPref } = useAppearanceStore();
  return (
    <>
      <SettingsCard footnote="Turn on for Telegram's classic chat bubble layout.">
        <SwitchRow label="Bubble Mode" checked={bubbleMode} onChange={(on) => setPref('bubbleMode', on)} />
      </SettingsCard>
      <SettingsCard>
        <SettingsRow label="Chat Wallpaper" disabled onClick={notOffered} />
        <SettingsRow label="Your Name Color" disabled chevron={false} onClick={notOffered}>
          {SAMPLE_COLORS.map((background) => (
            <span key={background} className={classNames(styles.dot, styles.greyed)} style={{ background }} />
          ))}
        </SettingsRow>
      </SettingsCard>
      <SettingsCard title="Text Size" padded>
        <div className={styles.line}>
          <span className={classNames(styles.note, styles.greyed)}>A</span>
          <Slider
            aria-label="Text Size"
            className={styles.grow}
            min={12}
            max={20}
            step={1}
            value={textSize}
            disabled
            onChange={notOffered}
          />
          <span className={classNames(styles.large, styles.greyed)}>A</span>
        </div>
      </SettingsCard>
      <SettingsCard title="Auto-Night Mode">
        <SwitchRow label="Auto-Night Mode" checked={autoNightMode} disabled onChange={notOffered} />
      </SettingsCard>
    </>
  );
}
