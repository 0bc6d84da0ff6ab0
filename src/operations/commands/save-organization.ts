/*
 * Runs the workspace commands one after another and turns their outcome into one result. Each
 * command passes through `step`, which waits for it and notes its name, so after a failure
 * `completed` tells what has already taken effect. Nothing is rolled back.
 */
import type { AssertCurrent } from '../../core/ipc';
import type {
  OrganizationSaveRequest,
  OrganizationSaveResult,
  OrganizationSaveStep,
} from '../../shared/workspace-commands';
import { failureText } from '../failure-text';
import type { WorkspaceCommands } from './workspace-commands';

/** Creates or updates a workspace and its avatar; the result lists completed and failed steps. */
export async function saveOrganization(
  commands: WorkspaceCommands,
  request: OrganizationSaveRequest,
  assertCurrent: AssertCurrent,
): Promise<OrganizationSaveResult> {
  let orgId = request.organizationId || null;
  const completed: OrganizationSaveStep[] = [];
  async function step<Answer>(name: OrganizationSaveStep, work: Promise<Answer>): Promise<Answer> {
    const answer = await work;
    // If this throws, the step stays out of `completed` although its command has succeeded.
    assertCurrent();
    completed.push(name);
    return answer;
  }

  try {
    if (orgId) {
      const workspace = { organizationId: orgId };
      if (request.removeAvatar)
        await step('removeAvatar', commands.removeOrganizationAvatarCommand(workspace));
      await step('update', commands.updateOrganizationCommand({ ...request, ...workspace }));
    } else {
      // `orgId` is set as soon as the creation succeeds, so a failed upload still returns the new
      // workspace's id.
      ({ orgId } = await step(
        'create',
        commands.createOrganizationCommand({ ...request, name: request.name ?? '' }),
      ));
    }
    if (request.upload) {
      const upload = { ...request.upload, organizationId: orgId };
      await step('uploadAvatar', commands.uploadOrganizationAvatarCommand(upload));
    }
    return { ok: true, orgId, completed, error: null };
  } catch (error) {
    // If this throws, the call rejects instead of returning a failure result.
    assertCurrent();
    return { ok: false, orgId, completed, error: failureText(error) };
  }
}
