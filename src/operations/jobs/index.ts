// Membership changes in Telegram, as stored jobs: `plan` cuts one into tasks, the runner takes them from the `queue`,
// the executor sends each, and `task` says what the answer makes of it.

export { BulkMembershipJobRunner } from './job-runner';
export type { JobWorkspaces } from './workspaces';
