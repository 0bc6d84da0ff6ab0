/*
 * Shows the workspace's quick links as tiles, and lets owners and admins add, edit or clear them.
 * Links are read from the selected workspace's store, and changes go out through
 * `changeQuickLink`. Two pieces of local state drive the dialogs: the link being edited and the
 * address awaiting confirmation. Clicking a tile only sets that address, and the link opens once
 * the user confirms.
 */
import { useMemo, useState } from 'react';
import { MAX_QUICK_LINKS } from '../../../shared/workspace-commands';
import { Add, Edit } from '../../foundation/icons';
import {
  newQuickLinkId,
  normalizeQuickLinkUrl,
  quickLinkLabel,
  useSelectedWorkspaceStore,
} from '../../foundation/stores';
import { classNames, IconButton } from '../../foundation/ui';
import { LinkConfirmDialog } from '../../telegram/content';
import { openLink } from '../../telegram/media';
import { useWorkspacePermissions } from '../../workspace-kit/permissions';
import { QuickLinkEditorDialog } from './QuickLinkEditorDialog';
import { QuickLinkIcon } from './QuickLinkIcon';
import styles from './quick-links.module.css';
import { changeQuickLink, fromStored, type QuickLink } from './quickLinks';

export function QuickLinksGrid({ orgId }: { orgId: string }) {
  const stored = useSelectedWorkspaceStore((state) => state.organization?.quickLinks);
  const { isOwner, isAdmin } = useWorkspacePermissions();
  // The link as it was when the editor opened, in case a colleague removes it meanwhile.
  const [editor, setEditor] = useState<{ id: string; link: QuickLink | null } | null>(null);
  const [urlToOpen, setUrlToOpen] = useState<string | null>(null);
  // Keeps the same converted objects until the stored list changes.
  const links = useMemo(() => stored?.map(fromStored), [stored]);
  // Other members can still open links, but get no edit or add buttons, and an empty list shows
  // them nothing.
  const manages = isOwner || isAdmin;
  // Until the links have loaded, it is unknown whether another one may be added.
  if (!links || (!manages && links.length === 0)) return null;

  // The editor is given the current version of its link, so a colleague's changes reach the open
  // dialog; if the link was removed, the copy from opening stands in. A new link gets its id when
  // the editor opens, so a retry after a failed save sends the same id. Whether `editor.link` is
  // null decides between `added` and `edited`.
  return (
    <section aria-label="Quick links" className={styles.links}>
      {links.map((link) => {
        const label = quickLinkLabel(link);
        // Stored URLs come from other members, so they are checked.
        const url = normalizeQuickLinkUrl(link.url);
        // An address that fails normalisation leaves the tile visible but disabled, so managers
        // can still reach its edit button.
        return (
          <div key={link.id} className={styles.tile}>
            <button
              type="button"
              className={styles.open}
              aria-label={`Open ${label}`}
              disabled={!url}
              title={url ?? 'This is not a web address'}
              onClick={() => setUrlToOpen(url)}
            >
              <span className={styles.icon}>
                <QuickLinkIcon icon={link.icon} url={url} />
              </span>
              <span className={styles.texts}>
                <b>{label}</b>
                {link.description.trim() && (
                  <span className={styles.note} title={link.description}>
                    {link.description}
                  </span>
                )}
              </span>
            </button>
            {manages && (
              <IconButton
                size="sm"
                className={styles.edit}
                aria-label={`Edit quick link: ${label}`}
                onClick={() => setEditor({ id: link.id, link })}
              >
                <Edit />
              </IconButton>
            )}
          </div>
        );
      })}
      {manages && links.length < MAX_QUICK_LINKS && (
        <button
          type="button"
          className={classNames(styles.tile, styles.add)}
          onClick={() => setEditor({ id: newQuickLinkId(), link: null })}
        >
          <Add size={18} />
          Add quick link
        </button>
      )}
      {editor && (
        <QuickLinkEditorDialog
          link={editor.link && (links.find(({ id }) => id === editor.id) ?? editor.link)}
          onSave={(values) =>
            changeQuickLink(orgId, editor.link ? 'edited' : 'added', { ...values, id: editor.id })
          }
          onClear={async () => {
            // A link that was never saved has nothing to delete.
            if (editor.link) await changeQuickLink(orgId, 'deleted', editor.link);
          }}
          onClose={() => setEditor(null)}
        />
      )}
      {urlToOpen && (
        <LinkConfirmDialog
          url={urlToOpen}
          onCancel={() => setUrlToOpen(null)}
          onOpen={() => {
            // Closes the dialog first. The next line can still use `urlToOpen`, since the constant
            // keeps its value for this render.
            setUrlToOpen(null);
            openLink(urlToOpen);
          }}
        />
      )}
    </section>
  );
}
