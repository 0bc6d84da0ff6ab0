export { silentCrashReporter, startCrashReporting } from './crash-reporting';
export { type DebugInfo, MainObservability, runLoggerSelfTest } from './main-observability';
