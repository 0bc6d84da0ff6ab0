export { installCrashHooks } from './crash-hooks';
export { ExitMarkerFile } from './exit-marker';
export { loadInstallationId } from './installation-id';
export { logLaunchContext } from './launch-context';
export { startMemoryTrimmer } from './memory-trimmer';
export { QuitTriggerTracker } from './quit-triggers';
export { followTimeZone } from './time-zone';
