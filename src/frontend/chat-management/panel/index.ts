/** What the panels about a person and about a group have in common. */
export { CollapsibleText } from './CollapsibleText';
export { SAMPLE_NAME_PLACEHOLDER } from './names';
export { Panel, PanelButtons, PanelHead, PanelInfoRow } from './Panel';
export { SharedMediaSection } from './SharedMediaSection';
export { type ReportFailure, useFailureReport } from './useFailureReport';
