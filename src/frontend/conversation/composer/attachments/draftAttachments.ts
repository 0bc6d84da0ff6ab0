import { useEffect, useLayoutEffect, useMemo, useRef } from 'react';
import { useStore } from 'zustand';
import { announce } from '../../../foundation/kit';
import { createStore } from '../../../foundation/stores';
import {
  blockedKindsMessage,
  type ComposerAttachment,
  type SendRights,
  splitAttachmentsBySendRights,
} from '../../../telegram/content';
import { type Draft, type DraftFile, isAwaited, readyFiles } from '../drafts';

/** The files that the page may read. A permission ends with the program; a draft does not. */
const useAllowedAttachmentPaths = createStore<{ paths: ReadonlySet<string> }>('telegram', () => ({
  paths: new Set(),
}));

/** Why the last file was not attached, and to which draft. */
const useLastRefusal = createStore<{ draft: Draft | null; message: string }>('telegram', () => ({
  draft: null,
  message: '',
}));

/** Tells the user why a file is not attached, if the draft is on screen. */
export const reportNotAttached = (draft: Draft, message: string) =>
  useLastRefusal.setState({ draft, message });

/** To be called with files that the user has just picked, pasted or dropped. */
export function allowPaths(files: readonly ComposerAttachment[]): void {
  if (files.length === 0) return;
  useAllowedAttachmentPaths.setState(({ paths }) => ({
    paths: new Set([...paths, ...files.map(({ path }) => path)]),
  }));
}

/** The draft's files that can be sent. Unreadable ones are removed silently, forbidden ones with a notice. */
export function useAttachedFiles(
  draft: Draft,
  rights: SendRights,
  notify: (message: string) => void,
): readonly DraftFile[] {
  const files = useStore(draft.state, (state) => state.files);
  const paths = useAllowedAttachmentPaths((state) => state.paths);

  useEffect(() => void checkStoredAttachments(draft, files), [draft, files]);
  useEffect(
    () => useLastRefusal.subscribe((refusal) => refusal.draft === draft && notify(refusal.message)),
    [draft, notify],
  );

  const blocked = useMemo(() => {
    const readable = readyFiles(files).filter(({ path }) => paths.has(path));
    return splitAttachmentsBySendRights(readable, rights).blocked;
  }, [files, paths, rights]);

  useLayoutEffect(() => {
    notify(blockedKindsMessage(blocked.map(({ fileType }) => fileType)));
    if (blocked.length > 0) draft.dispatch({ type: 'filesRemoved', files: blocked });
  }, [draft, blocked, notify]);

  const attached = useMemo(
    () => files.filter((file) => isAwaited(file) || (paths.has(file.path) && !blocked.includes(file))),
    [files, paths, blocked],
  );
  useSpokenArrivals(attached);
  return attached;
}

/** Announces a file once it can be sent, but not those with which a chat is opened. */
function useSpokenArrivals(files: readonly DraftFile[]): void {
  const awaited = useRef<readonly string[]>([]);
  useEffect(() => {
    const arrived = readyFiles(files).filter(({ fileName }) => awaited.current.includes(fileName));
    for (const { fileName } of arrived) announce(`${fileName} attached`);
    awaited.current = files.filter(isAwaited).map(({ fileName }) => fileName);
  }, [files]);
}

async function checkStoredAttachments(draft: Draft, files: readonly DraftFile[]): Promise<void> {
  const { paths } = useAllowedAttachmentPaths.getState();
  const unknown = readyFiles(files).filter(({ path }) => !paths.has(path));
  if (unknown.length === 0) return;
  const answers = await Promise.all(
    // A failed check counts as forbidden, since sending would be refused as well.
    unknown.map(({ path }) => window.zulvo.files.isFileAllowed(path).catch(() => false)),
  );
  allowPaths(unknown.filter((_, index) => answers[index]));
  const refused = unknown.filter((_, index) => !answers[index]);
  if (refused.length > 0) draft.dispatch({ type: 'filesRemoved', files: refused });
}
