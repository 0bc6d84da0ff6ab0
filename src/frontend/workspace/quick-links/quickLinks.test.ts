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

test("a save keeps the link that a colleague added meanwhile, and an edited link's place", async () => {
  bridge.answer('org:updateOrganization', { orgId: 'w', events: [] });
  hold('mine', 'theirs');
  await changeQuickLink('w', 'edited', { ...fromStored(stored('mine')), displayText: 'Renamed' });
  expect(bridge.calls('org:updateOrganization')).toEqual([
    { organizationId: 'w', quickLinks: [{ ...stored('mine'), displayText: 'Renamed' }, stored('theirs')] },
  ]);
  expect(useQuickLinksStore.getState().eventsByOrg.w).toMatchObject([
    { op: 'edited', displayText: 'Renamed' },
  ]);
});

test('a fifth link is refused', async () => {
  hold('a', 'b', 'c', 'd');
  await expect(changeQuickLink('w', 'added', fromStored(stored('e')))).rejects.toThrow('no room');
});

test.each([
  ['data:image/png;base64,AAAA', true],
  ['data:image/svg+xml;base64,AAAA', false],
  ['https://tracker.invalid/pixel.png', false],
  ['local-file:///etc/picture.png', false],
])('an image icon from %s is drawn: %s', (iconValue, isDrawn) => {
  expect(fromStored({ ...stored('a'), iconType: 'image', iconValue }).icon !== null).toBe(isDrawn);
});
