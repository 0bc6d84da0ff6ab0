/*
 * Shows the parts that settings and member lists are made of: choices, text areas, sliders, rows
 * and empty states. Two pages arrange them in columns through a shared helper, which stretches
 * each example to the width of its column. A few controls keep their value in the page's state,
 * and the rest are fixed examples with a handler that does nothing. The visibility options are
 * exported because a dialog entry offers the same choice.
 */
import { type ReactNode, useState } from 'react';
import { AvatarTelegram } from '../../../src/frontend/foundation/avatars';
import {
  Add,
  Delete,
  Folder,
  Lock,
  Notification,
  Search,
  Users,
  Verified,
  Warning,
} from '../../../src/frontend/foundation/icons';
import {
  Button,
  EmptyState,
  FieldInput,
  MemberRow,
  OverflowMenu,
  PasswordInput,
  RadioGroup,
  RoleTag,
  SettingsCard,
  SettingsRow,
  SkeletonRows,
  Slider,
  SwitchRow,
  TextArea,
} from '../../../src/frontend/foundation/ui';
import type { CatalogueEntry } from '../entry';
import { people } from '../people';
import { Group, Specimen } from '../Specimen';

/**
 * For handlers that a component is given while its example is meant to stay as it is.
 */
const ignore = () => {};

/**
 * Used by both radio groups below and by the form dialog, so a change here shows in all three. The
 * value `private` must remain, as each of them starts with it.
 */
export const visibilities = [
  { value: 'private', label: 'Private', description: 'People join by invitation only.' },
  { value: 'public', label: 'Public', description: 'Anybody can find the group and join it.' },
];

/** A specimen as wide as its column. */
function Column({ name, children }: { name: string; children: ReactNode }) {
  // `minmax(0, 1fr)` lets the track become narrower than its content. A bare `1fr` would not go
  // below the content's minimum width, and one long unbroken text could push the column out of its
  // place.
  return (
    <Specimen name={name} wide>
      <div style={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 20, width: '100%' }}>
        {children}
      </div>
    </Specimen>
  );
}

/**
 * The password fields show both looks at once: the first hidden, the second with `showPassword`
 * and an error. The counter of the text area is a fixed text: 41 is the length of the default
 * value, so the two have to be changed together, and typing does not move it.
 */
function Choices() {
  const [visibility, setVisibility] = useState('private');
  const [volume, setVolume] = useState(40);
  // Both radio groups get this same object, so a choice in one also moves the other. The list adds
  // a third option to a copy of the shared array; as it is disabled, it should not become the
  // value, which the cards could not show.
  const choice = { value: visibility, onChange: setVisibility };
  return (
    <>
      <Group title="Radio group" columns={2}>
        <Column name="list">
          <RadioGroup
            aria-label="Visibility"
            options={[...visibilities, { value: 'paid', label: 'For subscribers', disabled: true }]}
            {...choice}
          />
        </Column>
        <Column name="cards, side by side">
          <RadioGroup
            aria-label="Type"
            variant="cards"
            orientation="horizontal"
            options={visibilities}
            {...choice}
          />
        </Column>
      </Group>
      <Group title="Text area and password" columns={2}>
        <Column name="with a hint and a counter">
          <TextArea
            label="Description"
            fullWidth
            hint="Everybody in the group sees this."
            counter="41/255"
            defaultValue="Planning for the spring fair at the pier."
          />
        </Column>
        <Column name="hidden, and shown with an error">
          <PasswordInput label="Password" fullWidth defaultValue="harbour" />
          <PasswordInput
            label="New password"
            fullWidth
            showPassword
            defaultValue="pier"
            error="Use at least 8 characters."
          />
        </Column>
      </Group>
      <Group title="Slider" columns={2}>
        <Column name="resting">
          <Slider aria-label="Volume" value={volume} onChange={setVolume} />
        </Column>
        <Column name="disabled">
          <Slider aria-label="Size limit" value={75} onChange={ignore} disabled />
        </Column>
      </Group>
    </>
  );
}

/**
 * Only the desktop notifications switch has state; the one for mentions is disabled and fixed at
 * off. The other rows differ in what they end with: a value, a destructive label, or a button
 * passed as a child.
 */
function Rows() {
  const [notifies, setNotifies] = useState(true);
  return (
    <>
      <Group title="Settings" columns={2}>
        <Column name="rows">
          <SettingsCard title="Notifications" footnote="Muted chats never make a sound.">
            <SwitchRow
              icon={<Notification size={18} />}
              label="Desktop notifications"
              description="While the window is in the background"
              checked={notifies}
              onChange={setNotifies}
            />
            <SwitchRow
              icon={<Users size={18} />}
              label="Mentions only"
              checked={false}
              onChange={ignore}
              disabled
            />
            <SettingsRow
              icon={<Lock size={18} />}
              label="Two-step verification"
              value="On"
              onClick={ignore}
            />
            <SettingsRow icon={<Delete size={18} />} label="Delete account" destructive onClick={ignore} />
          </SettingsCard>
        </Column>
        <Column name="a control, and fields">
          <SettingsCard title="Storage">
            <SettingsRow label="Downloaded media" description="1.2 GB on this device">
              <Button size="sm" variant="secondary">
                Clear
              </Button>
            </SettingsRow>
          </SettingsCard>
          <SettingsCard title="Profile" padded>
            <FieldInput label="Name" fullWidth defaultValue="Marta Okafor" />
          </SettingsCard>
        </Column>
      </Group>
      <Group title="Members" columns={2}>
        <Column name="pressable; one selected">
          <div>
            {[0, 2, 3, 8].map((at, row) => {
              // `at` picks the person and `row` is the place in this list. So row 2 is `people[3]`
              // and is selected, while row 3 is `people[8]` and has the verified badge. The `!`
              // promises that the index exists: with fewer than nine people, taking undefined
              // apart would throw. The online mark depends on the detail being exactly "Online",
              // so rewording that text turns it off.
              const { id, name, detail, user } = people[at]!;
              return (
                <MemberRow
                  key={id}
                  avatar={<AvatarTelegram user={user} />}
                  name={name}
                  badges={row === 3 && <Verified size={14} />}
                  detail={detail}
                  online={detail === 'Online'}
                  selected={row === 2}
                  onClick={ignore}
                >
                  {row === 0 && <RoleTag variant="owner" />}
                  <OverflowMenu menuItems={[{ label: 'Remove', destructive: true }]} />
                </MemberRow>
              );
            })}
          </div>
        </Column>
        <Column name="while they are read">
          <SkeletonRows count={4} />
        </Column>
      </Group>
      <Group title="Empty states" columns={3}>
        <Column name="with a way on">
          <EmptyState
            icon={<Folder size={24} />}
            title="No subgroups yet"
            description="Subgroups gather the chats and people of one team."
          >
            <Button size="sm" icon={<Add size={16} />}>
              New subgroup
            </Button>
          </EmptyState>
        </Column>
        <Column name="failed">
          <EmptyState
            tone="error"
            icon={<Warning size={24} />}
            title="Members could not be read"
            description="Check your connection and try again."
          >
            <Button size="sm" variant="secondary">
              Retry
            </Button>
          </EmptyState>
        </Column>
        <Column name="compact">
          <EmptyState
            compact
            icon={<Search size={20} />}
            title="No matches"
            description="Try another name."
          />
        </Column>
      </Group>
    </>
  );
}

/**
 * Readonly, since the list is only spread into the full one.
 */
export const frames: readonly CatalogueEntry[] = [
  { id: 'more-fields', title: 'Radio groups, text areas, sliders', Content: Choices },
  { id: 'rows', title: 'Rows and empty states', Content: Rows },
];
