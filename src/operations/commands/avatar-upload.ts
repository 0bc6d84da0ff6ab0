import { validateImage } from '../../services/images';
import { commandDocuments } from '../../shared/graphql';
import { isRecord } from '../../shared/records';
import type { AvatarUploadInput } from '../../shared/workspace-commands';
import type { OrgPatchBatch } from '../../shared/workspace-records';
import type { WorkspaceBackend } from '../backend';

/** Sign-out waits for uploads, so one that hangs must time out. */
const UPLOAD_TIMEOUT_MS = 120_000;
const requiredFields = ['key', 'Policy', 'X-Amz-Signature'];

/** A presigned form of the object store. */
export interface AvatarUploadTarget {
  uploadUrl: string;
  method: string;
  /** An object of strings, or its JSON text. */
  fields: unknown;
  objectKey: string;
}

/** Checks the image, posts it to the object store and makes it the workspace's avatar; nothing is stored here yet. */
export async function uploadAvatar(
  backend: Pick<WorkspaceBackend, 'request' | 'mutate'>,
  { organizationId, contentType, fileSizeBytes, ...upload }: AvatarUploadInput,
): Promise<OrgPatchBatch> {
  const bytes = new Uint8Array(upload.bytes);
  const { type } = await validateImage(bytes);
  if (type !== contentType || bytes.length !== fileSizeBytes) {
    throw new Error('Image format or size does not match the selected file.');
  }
  const target = await backend.request<AvatarUploadTarget>(commandDocuments.createAvatarUploadUrl, {
    input: {
      organizationId,
      uploadProtocol: 'post-v1',
      entityType: 'organization',
      entityId: organizationId,
      contentType,
      fileSizeBytes,
    },
  });
  await uploadAvatarForm(target, bytes, contentType);
  return backend.mutate('setOrganizationAvatarFromUpload', { organizationId, objectKey: target.objectKey });
}

export async function uploadAvatarForm(
  target: AvatarUploadTarget,
  bytes: Uint8Array<ArrayBuffer>,
  contentType: string,
): Promise<void> {
  if (target.method !== 'POST') throw new Error('Update Zulvo to upload workspace images.');
  const form = new FormData();
  for (const [name, value] of Object.entries(parseUploadFields(target.fields))) form.append(name, value);
  form.append('file', new Blob([bytes], { type: contentType }), 'avatar'); // the store ignores what follows the file
  const response = await fetch(target.uploadUrl, {
    method: 'POST',
    body: form,
    signal: AbortSignal.timeout(UPLOAD_TIMEOUT_MS),
  });
  const body = await response.text().catch(() => ''); // only the status decides the outcome
  if (response.ok) return;
  const code = /<Code>([A-Za-z][A-Za-z0-9]{0,79})<\/Code>/.exec(body)?.[1];
  throw new Error(`Avatar upload failed with status ${response.status}${code ? ` (${code})` : ''}`);
}

export function parseUploadFields(fields: unknown): Record<string, string> {
  const parsed = decoded(decoded(fields)); // the backend's JSON scalar may be encoded twice
  if (
    !isRecord(parsed) ||
    'file' in parsed ||
    !requiredFields.every((name) => name in parsed) ||
    !Object.values(parsed).every((value) => typeof value === 'string')
  ) {
    throw new Error('Invalid avatar upload session. Please select the image again.');
  }
  return parsed as Record<string, string>;
}

/** Parses a JSON text, or returns null for a damaged one; other values are returned unchanged. */
function decoded(value: unknown): unknown {
  try {
    return typeof value === 'string' ? JSON.parse(value) : value;
  } catch {
    return null;
  }
}
