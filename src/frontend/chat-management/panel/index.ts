/** What the panels about a person and about a group have in common. */
export { CollapsibleText } from './CollapsibleText';
export { fullName, SAMPLE_NAME_PLACEHOLDER, usernameOf } from './names';
export { Panel, PanelButtons, PanelHead, PanelInfoRow } from './Panel';
export { SharedMediaSection } from './SharedMediaSection';
export { type ReportFailure, useFailureReport } from './useFailureReport';
