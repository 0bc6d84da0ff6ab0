export { silentCrashReporter, startCrashReporting } from './crash-reporting';
export { MainObservability, runLoggerSelfTest } from './main-observability';
