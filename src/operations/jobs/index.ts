// Membership changes in Telegram, as stored jobs: `plan` splits one into tasks, the runner takes them from
// the `queue`, the executor sends each, and `task` computes its new state from the answer.

export { BulkMembershipJobRunner } from './job-runner';
export type { JobKind, JobWorkspaces } from './workspaces';
