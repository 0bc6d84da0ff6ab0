/** Sending logs and diagnostics to support. */
export { useDiagnosticsActions } from './useDiagnosticsActions';
