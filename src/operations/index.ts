/**
 * Carries out the user's changes to a workspace, at the backend and in Telegram.
 *
 *     const jobs = new BulkMembershipJobRunner({ … });   // served and started by the Telegram channels
 *     const dispose = registerOrganizationIpc({ jobs, … });
 *
 * `commands` change the backend alone, `bulk` does so for long lists, `chats` brings Telegram's groups into a
 * workspace and `repair` follows their upgrades. `workflows` send a membership decision to the backend and
 * hand it to `jobs`, which apply it in Telegram. `campaign` sends one message to many.
 */
export { createBulkMessagingDispatch } from './campaign';
export { registerOrganizationIpc } from './channels';
export { BulkMembershipJobRunner } from './jobs';
