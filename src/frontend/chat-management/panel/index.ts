/** What the panels about people and groups share. */
export { CollapsibleText } from './CollapsibleText';
export { Panel, PanelButtons, PanelHead, PanelInfoRow } from './Panel';
export { SAMPLE_NAME_PLACEHOLDER } from './placeholders';
export { ReadFailure } from './ReadFailure';
export { SharedMediaSection } from './SharedMediaSection';
