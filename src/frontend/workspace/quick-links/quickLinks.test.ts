/*
 * Checks how a change to a workspace's quick links is saved, and which stored icons are kept. The
 * selected workspace is set straight in its store and the bridge is scripted, so a test controls
 * the list that a change starts from and reads back the request that was sent. The icon cases need
 * neither, because fromStored works on its argument alone.
 */
import { expect, test } from 'vitest';
import type { Organization } from '../../../shared/workspace-records';
import { useQuickLinksStore, useSelectedWorkspaceStore } from '../../foundation/stores';
import { scriptBridge } from '../../foundation/testing';
import { changeQuickLink, fromStored } from './quickLinks';

const bridge = scriptBridge();
const stored = (id: string) => ({
  id,
  displayText: id,
  url: 'https://a.invalid/',
  description: null,
  iconType: null,
  iconValue: null,
});
const hold = (...ids: string[]) =>
  useSelectedWorkspaceStore.setState({
    organization: { id: 'w', quickLinks: ids.map(stored) } as Organization,
  });

test("a save tells the list that it changes, and keeps an edited link's place", async () => {
  bridge.answer('org:updateOrganization', { orgId: 'w', events: [] });
  hold('mine', 'theirs');
  // The edited link is the first of two, so appending it instead of replacing it would give
  // another order.
  await changeQuickLink('w', 'edited', { ...fromStored(stored('mine')), displayText: 'Renamed' });
  expect(bridge.calls('org:updateOrganization')).toEqual([
    {
      organizationId: 'w',
      quickLinks: [{ ...stored('mine'), displayText: 'Renamed' }, stored('theirs')],
      knownQuickLinks: [stored('mine'), stored('theirs')],
    },
  ]);
  expect(useQuickLinksStore.getState().eventsByOrg.w).toMatchObject([
    { op: 'edited', displayText: 'Renamed' },
  ]);
});

test('nothing is saved over links that are not known', async () => {
  // Null stands for a list that is not known, unlike an empty one, which a first link can be added
  // to.
  useSelectedWorkspaceStore.setState({ organization: { id: 'w', quickLinks: null } as Organization });
  await expect(changeQuickLink('w', 'added', fromStored(stored('a')))).rejects.toThrow('not known');
  expect(bridge.calls('org:updateOrganization')).toEqual([]);
});

test.each([
  ['data:image/png;base64,AAAA', true],
  ['data:image/svg+xml;base64,AAAA', false],
  ['https://tracker.invalid/pixel.png', false],
  ['local-file:///etc/picture.png', false],
])('an image icon from %s is drawn: %s', (iconValue, isDrawn) => {
  expect(fromStored({ ...stored('a'), iconType: 'image', iconValue }).icon !== null).toBe(isDrawn);
});
