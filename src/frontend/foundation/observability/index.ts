/** What the page reports about itself: its log, its crashes and its health. */
export { CrashScreen, type CrashScreenProps } from './CrashScreen';
export {
  initObservabilityContext,
  initRendererCrashReporting,
  traceFirstRender,
  traceStep,
  withoutTracing,
} from './crashReporting';
export { installGlobalErrorHandlers } from './globalErrors';
export { startRendererHealthBeacon } from './healthBeacon';
export { collectHealthCounters, registerHealthCounter } from './healthCounters';
export { logFailure, logFailureAs, logged, rendererLog } from './log';
