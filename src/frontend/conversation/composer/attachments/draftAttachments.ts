import { useEffect, useLayoutEffect, useMemo } from 'react';
import { createStore, selectDraftAttachments, useComposerDraftsStore } from '../../../foundation/stores';
import {
  blockedKindsMessage,
  type ComposerAttachment,
  type SendRights,
  splitAttachmentsBySendRights,
} from '../../../telegram/content';

/** The files that the page is known to be allowed to read. A grant does not outlive the program, a draft does. */
const useAllowedAttachmentPaths = createStore<{ paths: ReadonlySet<string> }>('telegram', () => ({
  paths: new Set(),
}));

function allowPaths(files: readonly ComposerAttachment[]): void {
  if (files.length === 0) return;
  useAllowedAttachmentPaths.setState(({ paths }) => ({
    paths: new Set([...paths, ...files.map(({ path }) => path)]),
  }));
}

/** Attaches files that the user has just picked, pasted or dropped. */
export function addComposerAttachments(draftKey: string, files: readonly ComposerAttachment[]): void {
  if (files.length === 0) return;
  allowPaths(files);
  useComposerDraftsStore.getState().updateAttachments(draftKey, (held) => [...held, ...files]);
}

export function removeComposerAttachments(draftKey: string, files: readonly ComposerAttachment[]): void {
  if (files.length === 0) return;
  useComposerDraftsStore
    .getState()
    .updateAttachments(draftKey, (held) => held.filter((file) => !files.includes(file)));
}

export function hasComposerAttachments(draftKey: string): boolean {
  return selectDraftAttachments(draftKey)(useComposerDraftsStore.getState()).length > 0;
}

/** The draft's attachments that can be sent. Unreadable ones are dropped silently, forbidden ones with a notice. */
export function useAttachedFiles(draftKey: string, rights: SendRights, notify: (message: string) => void) {
  const stored = useComposerDraftsStore(selectDraftAttachments(draftKey));
  const paths = useAllowedAttachmentPaths((state) => state.paths);

  useEffect(() => void checkStoredAttachments(draftKey, stored), [draftKey, stored]);

  const { allowed, blocked } = useMemo(() => {
    const readable = stored.filter(({ path }) => paths.has(path));
    return splitAttachmentsBySendRights(readable, rights);
  }, [stored, paths, rights]);

  useLayoutEffect(() => {
    notify(blockedKindsMessage(blocked.map(({ fileType }) => fileType)));
    removeComposerAttachments(draftKey, blocked);
  }, [draftKey, blocked, notify]);

  return allowed;
}

async function checkStoredAttachments(
  draftKey: string,
  stored: readonly ComposerAttachment[],
): Promise<void> {
  const unknown = stored.filter(({ path }) => !useAllowedAttachmentPaths.getState().paths.has(path));
  const answers = await Promise.all(
    // A check that fails counts as a refusal: the send would be refused as well.
    unknown.map(({ path }) => window.zulvo.files.isFileAllowed(path).catch(() => false)),
  );
  allowPaths(unknown.filter((_, index) => answers[index]));
  removeComposerAttachments(
    draftKey,
    unknown.filter((_, index) => !answers[index]),
  );
}
