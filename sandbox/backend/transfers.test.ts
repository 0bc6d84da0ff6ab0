/*
 * Runs multi-step operations against one sandbox backend and checks both the answers and the
 * records behind them. The suites share that backend and one workspace, so what a test adds is
 * still there for the next; tests therefore compare with a count taken beforehand or use names of
 * their own. Mutations go through `send`, which turns an error in the answer into a rejection.
 * Results are then read from the backend's world, from a job's status or from the served picture.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { generateWorld } from '../world';
import { ask } from './client';
import { type Backend, createBackend } from './index';

// Operations of several requests, such as bulk jobs and pictures, and answers that fail to arrive.

const world = generateWorld({ workspaceSizes: [40] });
const organizationId = world.workspaces[0]!.id;
const owner = { telegramUserId: world.userId };

let backend: Backend;
beforeAll(async () => {
  // Time comes from the generated world, not from the computer's clock.
  backend = await createBackend({ world, clock: () => world.nowMs });
});
afterAll(() => backend.close());

async function send(field: string, input: object, selection: string): Promise<Record<string, string>> {
  // The field name yields the operation and input type names: `createSubgroup` becomes
  // `CreateSubgroup` and `CreateSubgroupInput`. The script tests below address requests by this
  // capitalised operation name.
  const name = field[0]!.toUpperCase() + field.slice(1);
  const document = `mutation ${name}($input: ${name}Input!) { ${field}(input: $input) { ${selection} } }`;
  const { data, errors } = await ask(backend, owner, document, { input: { organizationId, ...input } });
  // Only the first error is passed on, so tests can match its message with `toThrow`.
  if (errors[0]) throw new Error(errors[0].message);
  return data![field] as Record<string, string>;
}

describe('bulk jobs', () => {
  // Takes a list through the whole job: announce its length, upload it in slices, commit, then ask
  // until the job is over. A refusal at any step rejects, but a job that ends as failed is
  // returned like a completed one.
  async function run(targetUserTelegramIds: string[]) {
    const create = { expectedItemCount: targetUserTelegramIds.length, invitationNote: 'Hello' };
    const { jobId } = await send('createBulkMembershipJob', create, 'jobId');
    // For 1201 ids this sends slices of 500, 500 and 201.
    for (let start = 0; start < targetUserTelegramIds.length; start += 500) {
      const slice = targetUserTelegramIds.slice(start, start + 500);
      await send('uploadBulkMembershipJobItems', { jobId, targetUserTelegramIds: slice }, 'jobId');
    }
    await send('commitBulkMembershipJob', { jobId }, 'status');
    for (;;) {
      const { data } = await ask(
        backend,
        owner,
        `query GetBulkMembershipJob($organizationId: ID!, $jobId: ID!) {
          getBulkMembershipJob(organizationId: $organizationId, jobId: $jobId) {
            status errorCode changedMemberCount finalTipCursor
          }
        }`,
        { organizationId, jobId },
      );
      const job = data!.getBulkMembershipJob as Record<string, unknown>;
      if (job.status !== 'PROCESSING') return job;
    }
  }

  it('invites everybody on a long list who is not there yet', async () => {
    const workspace = backend.world.workspace(organizationId)!;
    // Kept as a number because a change stores a new organization record, which the getter then
    // returns.
    const before = workspace.organization.usersCount;
    const newcomers = Array.from({ length: 1200 }, (_, index) => String(5000 + index));
    // The owner is already a member, so 1201 ids are sent but only 1200 memberships change.
    const job = await run([world.userId, ...newcomers]);
    expect(job).toEqual({
      status: 'COMPLETED',
      errorCode: null,
      changedMemberCount: 1200,
      finalTipCursor: workspace.tipCursor,
    });
    expect(workspace.organization.usersCount).toBe(before + 1200);
  });

  it('refuses short lists, and lists that did not arrive whole', async () => {
    await expect(run(['1'])).rejects.toThrow('51 to 10000');
    // Announces 60 ids and uploads none, so the commit finds 0 of 60.
    const { jobId } = await send('createBulkMembershipJob', { expectedItemCount: 60 }, 'jobId');
    await expect(send('commitBulkMembershipJob', { jobId }, 'status')).rejects.toThrow('0 of 60');
  });

  it('reports a job that could not be done as failed', async () => {
    const subgroupId = world.workspaces[0]!.subgroups[0]!.id;
    // Ids 90000 to 90050 lie outside the 5000 to 6199 invited above, so the job meets people
    // without a membership.
    const ids = Array.from({ length: 51 }, (_, index) => String(90_000 + index));
    const { jobId } = await send(
      'createBulkSubgroupMembershipJob',
      { subgroupId, expectedMemberCount: 51 },
      'jobId',
    );
    const own = { subgroupId, jobId };
    await send('uploadBulkSubgroupMembershipJobItems', { ...own, telegramUserIds: ids }, 'jobId');
    // The commit itself succeeds; the failure shows only when the job is read afterwards.
    await send('commitBulkSubgroupMembershipJob', own, 'jobId');
    const readJob = () =>
      backend.act(world.userId, 'getBulkSubgroupMembershipJob', { organizationId, jobId });
    await expect
      .poll(readJob)
      .toMatchObject({ status: 'FAILED', errorCode: 'MEMBERSHIP_NOT_FOUND', changedMemberCount: 0 });
  });
});

describe('pictures', () => {
  const bytes = Buffer.from('a small picture');

  // Requests an upload form, lets the caller tamper with its fields and posts it. The announced
  // size is always that of `bytes`, so passing other content makes the two differ.
  async function post(change: (fields: Record<string, string>) => void, content = bytes) {
    const target = await send(
      'createAvatarUploadUrl',
      {
        uploadProtocol: 'post-v1',
        entityType: 'organization',
        entityId: organizationId,
        contentType: 'image/png',
        fileSizeBytes: bytes.length,
      },
      'uploadUrl method fields objectKey',
    );
    const fields = JSON.parse(target.fields!) as Record<string, string>;
    change(fields);
    const form = new FormData();
    // The fields go before the file, since form uploads in the style of S3 ignore whatever follows
    // it.
    for (const [name, value] of Object.entries(fields)) form.append(name, value);
    form.append('file', new File([new Uint8Array(content)], 'avatar', { type: 'image/png' }));
    // The built-in fetch of Node.js can't be made to trust the certificate, so this uses plain HTTP.
    const response = await fetch(target.uploadUrl!.replace('https:', 'http:'), {
      method: 'POST',
      body: form,
    });
    // The key is returned for refused uploads too, so a test can try to use it afterwards.
    return { objectKey: target.objectKey!, status: response.status, body: await response.text() };
  }

  it('takes an upload through its form and makes it the avatar', async () => {
    const { objectKey, status } = await post(() => {});
    expect(status).toBe(204);
    await send('setOrganizationAvatarFromUpload', { objectKey }, 'orgId');
    const { avatarType, avatarImage } = backend.world.workspace(organizationId)!.organization;
    expect([avatarType, avatarImage]).toEqual([
      'image',
      expect.stringMatching(/^https:.*\/avatars\/.*\.png/),
    ]);
    const picture = await fetch(avatarImage!.replace('https:', 'http:'));
    expect(picture.headers.get('content-type')).toBe('image/png');
    expect(Buffer.from(await picture.arrayBuffer())).toEqual(bytes);
  });

  // Changing the key breaks a condition of the policy, while changing the policy breaks its
  // signature; hence the two different codes.
  it.each<[string, (fields: Record<string, string>) => void, number, string]>([
    ['another key', (fields) => (fields.key = 'avatars/other.png'), 403, 'AccessDenied'],
    ['another policy', (fields) => (fields.Policy = btoa('{}')), 403, 'SignatureDoesNotMatch'],
  ])('refuses a form with %s', async (_what, change, status, code) => {
    expect(await post(change)).toMatchObject({
      status,
      body: expect.stringContaining(`<Code>${code}</Code>`),
    });
  });

  it('refuses more bytes than were announced', async () => {
    // Sends 16 bytes where 15 were announced.
    const tooMuch = await post(() => {}, Buffer.alloc(bytes.length + 1));
    expect(tooMuch).toMatchObject({ status: 400, body: expect.stringContaining('EntityTooLarge') });
    // A refused upload must leave nothing behind that could become the avatar.
    await expect(
      send('setOrganizationAvatarFromUpload', { objectKey: tooMuch.objectKey }, 'orgId'),
    ).rejects.toThrow('no such uploaded picture');
  });
});

describe('the script', () => {
  const create = (name: string) => send('createSubgroup', { name }, 'orgId events { entityId }');
  // Reads the records directly, without a request, so scripted failures can't affect this check.
  const names = () =>
    backend.world
      .workspace(organizationId)!
      .active('subgroup')
      .map((subgroup) => subgroup.name);

  it('fails an answer before or after the work was done', async () => {
    backend.fail('CreateSubgroup', { kind: 'unreached' });
    await expect(create('Never')).rejects.toThrow('fetch failed');
    // The caller sees the same error as for a request that never arrived; only the records show
    // that the work was done.
    backend.fail('CreateSubgroup', { kind: 'answer-lost' });
    await expect(create('Done all the same')).rejects.toThrow('fetch failed');
    // The asterisk stands for any operation. Each of these failures is used up by one request, so
    // the next `create` meets the next one.
    backend.fail('*', { kind: 'graphql', message: 'Busy', errorType: 'Throttled' });
    await expect(create('Refused')).rejects.toThrow('Busy');
    expect(names()).not.toContain('Never');
    expect(names()).not.toContain('Refused');
    expect(names()).toContain('Done all the same');
  });

  it('holds, repeats and replaces answers', async () => {
    const release = backend.hold('CreateSubgroup');
    let answered = false;
    // Earlier tests already sent this operation, so the wait below is for one more than this
    // count.
    const before = backend.requests('CreateSubgroup').length;
    const held = create('Held').then((answer) => {
      answered = true;
      return answer;
    });
    await backend.arrived('CreateSubgroup', before + 1);
    // The subgroup exists while its answer is still held back, which shows that holding delays the
    // answer and not the work.
    await expect.poll(names).toContain('Held');
    expect(answered).toBe(false);
    release();
    const first = await held;
    // The next request gets the previous answer again and its own work is skipped.
    backend.repeat('CreateSubgroup');
    expect(await create('Not made')).toEqual(first);
    expect(names()).not.toContain('Not made');
    // Here `proceed` does the real work, and the handler then puts the request's variables into
    // `orgId`, where the test can read them. It stays in place until `undo` is called.
    const undo = backend.answer('CreateSubgroup', async ({ proceed, variables }) => {
      const own = await proceed();
      return { createSubgroup: { ...(own.createSubgroup as object), orgId: JSON.stringify(variables) } };
    });
    expect((await create('Changed')).orgId).toContain('"name":"Changed"');
    undo();
    expect((await create('As it is')).orgId).toBe(organizationId);
  });

  it('can be out of reach for a while', async () => {
    // Unlike `fail`, this lasts until it is switched back.
    backend.setReachable(false);
    await expect(create('Nobody')).rejects.toThrow('fetch failed');
    backend.setReachable(true);
    expect((await create('Somebody')).orgId).toBe(organizationId);
  });
});
