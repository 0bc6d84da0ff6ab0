/** The drawer in which the user follows and steers background work, and what keeps it current. */
export { OperationReportsHost } from './OperationReportsHost';
