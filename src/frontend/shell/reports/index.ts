/** The drawer in which the user monitors and controls background operations. */
export { OperationReportsHost } from './OperationReportsHost';
