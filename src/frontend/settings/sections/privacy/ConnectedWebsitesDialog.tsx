/*
 * Lists the websites logged in to through Telegram and disconnects one or all of them. The list
 * lives in a reading; after a disconnect the shortened list is pushed into it instead of being
 * read again. One action serves both the row buttons and the confirmed 'Disconnect All', with
 * `target` telling which of them is at work. The number of websites left goes to the page through
 * `onChange`, after loading and after a disconnect.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { formatDate, fromUnixTime } from '../../../foundation/format';
import { Globe } from '../../../foundation/icons';
import { useAsyncAction } from '../../../foundation/kit';
import { logged } from '../../../foundation/observability';
import { Button, ConfirmDialog, Dialog, SettingsCard, SettingsRow } from '../../../foundation/ui';
import { ListStatus } from '../common/ListStatus';
import { UNKNOWN, useReading } from '../common/reading';
import styles from '../common/sections.module.css';
import { disconnectAllWebsites, disconnectWebsite, readWebsites } from './requests';

/**
 * Builds up to two lines of text: browser, platform and date, then address and location. Empty
 * parts are dropped with their separator, so 'Firefox' with no platform gives 'Firefox · ' and the
 * date. Without an address the location is left out too, and `trim` removes the line break that
 * the empty second line leaves.
 */
function detailsOf({
  browser,
  platform,
  last_active_date,
  ip_address,
  location,
}: Td.connectedWebsite): string {
  // A `last_active_date` of 0 means no date here; formatting it would show the start of Unix time.
  const date = last_active_date ? formatDate(fromUnixTime(last_active_date), 'numeric') : UNKNOWN;
  const lines = [[browser, platform, date], ip_address ? [ip_address, location] : []];
  return lines
    .map((parts) => parts.filter(Boolean).join(' · '))
    .join('\n')
    .trim();
}

export function ConnectedWebsitesDialog({
  onChange,
  onClose,
}: {
  onChange(count: number): void;
  onClose(): void;
}) {
  const websites = useReading('ConnectedWebsitesDialog: load failed', async () => {
    const list = await readWebsites();
    // Reports the fresh length, so the page's count follows the list that this dialog shows.
    onChange(list.length);
    return list;
  });
  const rows = websites.value ?? [];
  // The row object itself or 'all'. Rows are matched by identity, so it must come from the list
  // now held.
  const [target, setTarget] = useState<Td.connectedWebsite | 'all'>();
  const [isConfirming, setIsConfirming] = useState(false);
  const disconnect = useAsyncAction(
    async (site: Td.connectedWebsite | 'all') => {
      setTarget(site);
      // Closes the question before the request starts, so that the progress and any error are seen
      // in the dialog beneath it.
      setIsConfirming(false);
      if (site === 'all')
        await logged('ConnectedWebsitesDialog: disconnectAll failed', disconnectAllWebsites);
      else await logged('ConnectedWebsitesDialog: disconnect failed', () => disconnectWebsite(site.id));
      // Worked out from the rows of the render that started the action. The disconnect buttons are
      // disabled while it runs, so the dialog does not start a second removal from the same old
      // list. Removing one of three sites leaves two, and 'all' leaves none.
      const left = site === 'all' ? [] : rows.filter((other) => other !== site);
      websites.push(left);
      onChange(left.length);
    },
    {
      done: 'Disconnected',
      failed: 'Connected Websites',
      describeError: target === 'all' ? 'Failed to disconnect all.' : 'Failed to disconnect.',
    },
  );
  // Changes the text of the button at work; the others are disabled but keep their `idle` text.
  const labelOf = (site: typeof target, idle: string) =>
    disconnect.busy && site === target ? 'Disconnecting...' : idle;

  return (
    <Dialog
      isOpen
      tall
      title="Connected Websites"
      description="Websites where you logged in via Telegram."
      onClose={onClose}
      error={websites.error ? 'Failed to load websites.' : disconnect.error}
      actions={
        rows.length > 1 && (
          <Button variant="danger" disabled={disconnect.busy} onClick={() => setIsConfirming(true)}>
            {labelOf('all', 'Disconnect All')}
          </Button>
        )
      }
    >
      <ListStatus
        reading={websites}
        isEmpty={rows.length === 0}
        icon={<Globe />}
        emptyText="No connected websites."
      />
      {rows.length > 0 && (
        <SettingsCard>
          {rows.map((site) => (
            <SettingsRow
              key={site.id}
              label={site.domain_name}
              description={<span className={styles.lines}>{detailsOf(site)}</span>}
            >
              <Button
                size="sm"
                variant="secondary"
                disabled={disconnect.busy}
                onClick={() => disconnect.run(site)}
              >
                {labelOf(site, 'Disconnect')}
              </Button>
            </SettingsRow>
          ))}
        </SettingsCard>
      )}
      <ConfirmDialog
        isOpen={isConfirming}
        heading="Disconnect all websites?"
        confirmVariant="danger"
        onConfirm={() => disconnect.run('all')}
        onClose={() => setIsConfirming(false)}
      />
    </Dialog>
  );
}
