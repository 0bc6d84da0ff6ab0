/**
 * The drawer in which the user monitors and controls background operations, and the code that keeps it
 * current.
 */
export { OperationReportsHost } from './OperationReportsHost';
