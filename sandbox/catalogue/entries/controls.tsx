/*
 * Draws the catalogue pages for buttons, choices, fields and tabs, each page a component that lays
 * out groups of named specimens. Pages that need a value to change hold it in local state, in the
 * page itself or in two small wrappers, so a press in the catalogue has a visible result. The last
 * page works differently: it crosses a table of draw functions with a list of touches and shows
 * every control of the table once for each touch. The exported array ties each page to its id and
 * title.
 */
import { type ReactNode, useState } from 'react';
import { Add, Folder, Message, Notification, Settings, Users } from '../../../src/frontend/foundation/icons';
import {
  Button,
  Checkbox,
  type CheckboxProps,
  FieldInput,
  GradientSurface,
  HoverCard,
  IconButton,
  OverflowMenu,
  SearchBar,
  Select,
  Tabs,
  Toggle,
  type ToggleProps,
} from '../../../src/frontend/foundation/ui';
import type { CatalogueEntry } from '../entry';
import { Group, Specimen, type Touch } from '../Specimen';
import portrait from './portrait.svg';

/**
 * `as const` keeps the literal names, which a plain array would widen to string. A name added here
 * gets a group of its own with five specimens: three sizes, one with an icon and one disabled.
 */
const buttonVariants = ['primary', 'secondary', 'tertiary', 'hover', 'danger'] as const;

/**
 * Variants are crossed with sizes, while the icon and disabled specimens pass no size and so show
 * the default one. States that need no repetition for each variant stand once in the last group.
 */
function Buttons() {
  return (
    <>
      {buttonVariants.map((variant) => (
        <Group key={variant} title={variant}>
          {(['sm', 'md', 'lg'] as const).map((size) => (
            <Specimen key={size} name={size}>
              <Button variant={variant} size={size}>
                Add members
              </Button>
            </Specimen>
          ))}
          <Specimen name="with icon">
            <Button variant={variant} icon={<Add size={18} />}>
              Add members
            </Button>
          </Specimen>
          <Specimen name="disabled">
            <Button variant={variant} disabled>
              Add members
            </Button>
          </Specimen>
        </Group>
      ))}
      <Group title="More states">
        <Specimen name="selected">
          <Button variant="secondary" selected>
            Everyone
          </Button>
        </Specimen>
        <Specimen name="icon at the right">
          <Button variant="secondary" icon={<Folder size={18} />} iconPosition="right">
            Move to folder
          </Button>
        </Specimen>
        <Specimen name="fullWidth" wide>
          <Button fullWidth>Continue</Button>
        </Specimen>
      </Group>
    </>
  );
}

/**
 * Buttons that hold only an icon have no text, so each gets an aria-label; the one with `label`
 * shows its own letters instead. The badge counts step through one, two, three and four digits,
 * with 999 and 1000 on either side of the last step.
 */
function IconButtons() {
  return (
    <>
      <Group title="Variants">
        {(['default', 'solid', 'gradient'] as const).map((variant) => (
          <Specimen key={variant} name={variant}>
            <IconButton variant={variant} aria-label={`Settings, ${variant}`}>
              <Settings />
            </IconButton>
          </Specimen>
        ))}
        <Specimen name="active">
          <IconButton active aria-label="Chats">
            <Message />
          </IconButton>
        </Specimen>
        <Specimen name="disabled">
          <IconButton disabled aria-label="Settings, disabled">
            <Settings />
          </IconButton>
        </Specimen>
      </Group>
      <Group title="Content and badges">
        <Specimen name="label">
          <IconButton variant="solid" label="ZV" />
        </Specimen>
        <Specimen name="avatar, online">
          <IconButton avatarSrc={portrait} showOnlineIndicator aria-label="Your profile" />
        </Specimen>
        {[3, 42, 999, 1000].map((count) => (
          <Specimen key={count} name={`badge ${count}`}>
            <IconButton badge={count} variant="solid" aria-label={`Notifications, ${count} new`}>
              <Notification />
            </IconButton>
          </Specimen>
        ))}
        <Specimen name="warning">
          <IconButton warningBadge aria-label="Workspace, needs attention">
            <Users />
          </IconButton>
        </Specimen>
      </Group>
    </>
  );
}

/**
 * Gives a checkbox the state that its caller would otherwise hold. `checked` and `onChange` come
 * after the spread, so the local state wins over the prop of the same name, and the type keeps
 * callers from passing a handler that would be dropped.
 */
function LiveCheckbox(props: Omit<CheckboxProps, 'onChange'>) {
  // The prop is only the starting value: React reads it at the first render, and a later change of
  // `checked` from outside has no effect until the component is mounted anew.
  const [checked, setChecked] = useState(props.checked);
  return <Checkbox {...props} checked={checked} onChange={setChecked} />;
}

/**
 * Works as LiveCheckbox does, with the prop as the starting value and the state in charge
 * afterwards.
 */
function LiveToggle(props: Omit<ToggleProps, 'onChange'>) {
  const [checked, setChecked] = useState(props.checked);
  return <Toggle {...props} checked={checked} onChange={setChecked} />;
}

/**
 * Each entry holds only what differs from an unchecked, enabled checkbox. The same five serve the
 * plain, labelled and pill groups, so the names must stay unique, as they are also the keys. A
 * press changes `checked` alone; `indeterminate` is passed on unchanged.
 */
const checkStates: [string, Partial<CheckboxProps>][] = [
  ['off', {}],
  ['on', { checked: true }],
  ['indeterminate', { indeterminate: true }],
  ['disabled', { disabled: true }],
  ['on, disabled', { checked: true, disabled: true }],
];

/**
 * The first and second Select share one setter but not one value. Choosing in the second therefore
 * changes the first, while the second keeps its fixed value and goes on showing how it looks with
 * nothing chosen.
 */
function Choices() {
  const [tone, setTone] = useState('chime');
  // The starting tone, chime, has to be among these values. The last option is disabled, so that
  // an open list shows such a row too.
  const tones = [
    { value: 'chime', label: 'Chime' },
    { value: 'drop', label: 'Drop' },
    { value: 'none', label: 'No sound' },
    { value: 'own', label: 'Your own tone', disabled: true },
  ];
  // In the checkbox groups the state is spread after `checked={false}`, and the order matters: for
  // "on", the later `checked: true` replaces the false. With the spread first, "on" and "on,
  // disabled" would both be drawn unchecked.
  return (
    <>
      <Group title="Checkbox">
        {checkStates.map(([name, state]) => (
          <Specimen key={name} name={name}>
            <LiveCheckbox checked={false} aria-label={`Option, ${name}`} {...state} />
          </Specimen>
        ))}
      </Group>
      <Group title="Checkbox with label">
        {checkStates.map(([name, state]) => (
          <Specimen key={name} name={name}>
            <LiveCheckbox checked={false} label="Notify members" {...state} />
          </Specimen>
        ))}
      </Group>
      <Group title="Checkbox as pill">
        {checkStates.map(([name, state]) => (
          <Specimen key={name} name={name}>
            <LiveCheckbox checked={false} label="Notify members" variant="pill" {...state} />
          </Specimen>
        ))}
      </Group>
      <Group title="Toggle">
        <Specimen name="off">
          <LiveToggle checked={false} aria-label="Sounds" />
        </Specimen>
        <Specimen name="on">
          <LiveToggle checked aria-label="Previews" />
        </Specimen>
        <Specimen name="disabled">
          <LiveToggle checked={false} disabled aria-label="Badges" />
        </Specimen>
        <Specimen name="on, disabled">
          <LiveToggle checked disabled aria-label="Quiet hours" />
        </Specimen>
      </Group>
      <Group title="Select">
        <Specimen name="chosen">
          <Select options={tones} value={tone} onChange={setTone} aria-label="Tone" />
        </Specimen>
        <Specimen name="nothing chosen">
          <Select
            options={tones}
            value=""
            onChange={setTone}
            placeholder="Choose a tone"
            aria-label="Other tone"
          />
        </Specimen>
        <Specimen name="disabled">
          <Select options={tones} value="drop" onChange={setTone} disabled aria-label="Fixed tone" />
        </Specimen>
      </Group>
    </>
  );
}

/**
 * Only the search bar with the clear button is tied to state: `onSearch` stores the query, which
 * comes back as `value`, and `onClear` resets the same state. It starts with a text, so there is
 * something to clear. The other fields are given at most a default value.
 */
function Fields() {
  const [query, setQuery] = useState('design team');
  return (
    <>
      <Group title="SearchBar">
        <Specimen name="empty">
          <SearchBar aria-label="Search chats" />
        </Specimen>
        <Specimen name="with clear button">
          <SearchBar
            value={query}
            onSearch={setQuery}
            showClearButton
            onClear={() => setQuery('')}
            aria-label="Search people"
          />
        </Specimen>
        <Specimen name="fullWidth" wide>
          <SearchBar fullWidth placeholder="Search members by name or username" />
        </Specimen>
      </Group>
      <Group title="FieldInput">
        <Specimen name="empty">
          <FieldInput label="Group name" placeholder="For example Berlin volunteers" />
        </Specimen>
        <Specimen name="filled">
          <FieldInput label="Group name" defaultValue="Berlin volunteers" />
        </Specimen>
        <Specimen name="error">
          <FieldInput
            label="Public link"
            defaultValue="berlin volunteers"
            error="Use only letters, digits and underscores."
          />
        </Specimen>
        <Specimen name="disabled">
          <FieldInput label="E-mail" defaultValue="marta@example.org" disabled />
        </Specimen>
        <Specimen name="fullWidth, no label" wide>
          <FieldInput fullWidth placeholder="Add a comment" aria-label="Comment" />
        </Specimen>
      </Group>
    </>
  );
}

/**
 * Undefined stands for a control at rest and comes first, so the untouched look is the left column
 * to compare with. The length of this list is also the number of columns, four here.
 */
const touches: readonly (Touch | undefined)[] = [undefined, 'hovered', 'pressed', 'focused'];

/** Each control in every state, one column for each. */
const touchables: Record<string, (name: string) => ReactNode> = {
  'Button, primary': () => <Button>Add members</Button>,
  'Button, secondary': () => <Button variant="secondary">Add members</Button>,
  'Button, tertiary': () => <Button variant="tertiary">Add members</Button>,
  'Button, hover': () => <Button variant="hover">Add members</Button>,
  'Button, danger': () => <Button variant="danger">Remove</Button>,
  // Controls without a visible text take the name they are given as their accessible name. It
  // contains the touch, so the four copies in a row can be told apart.
  IconButton: (name) => (
    <IconButton aria-label={name}>
      <Settings />
    </IconButton>
  ),
  // The wrappers give each copy a state of its own, so pressing one column leaves the other three
  // as they were.
  Checkbox: () => <LiveCheckbox checked={false} label="Notify members" />,
  'Checkbox, pill': () => <LiveCheckbox checked label="Notify members" variant="pill" />,
  Toggle: (name) => <LiveToggle checked aria-label={name} />,
  // One option and an empty handler are enough, since this page is about the look of the closed
  // control and not about choosing.
  Select: (name) => (
    <Select
      options={[{ value: 'chime', label: 'Chime' }]}
      value="chime"
      onChange={() => {}}
      aria-label={name}
    />
  ),
  // `fullWidth` makes the field follow its parent, so the parent sets a width of 220 pixels that
  // is equal in every column.
  SearchBar: (name) => (
    <div style={{ width: 220 }}>
      <SearchBar fullWidth aria-label={name} />
    </div>
  ),
  FieldInput: (name) => (
    <div style={{ width: 220 }}>
      <FieldInput fullWidth placeholder="Group name" aria-label={name} />
    </div>
  ),
  // The handler ignores presses, so the tab looks the same before and after one, and a difference
  // between columns comes from the touch.
  Tabs: () => <Tabs tabs={[{ id: 'touched', label: 'Overview' }]} activeTab="" onChange={() => {}} />,
  OverflowMenu: (name) => <OverflowMenu menuItems={[]} ariaLabel={name} />,
  // The native button gives this card something that can take the keyboard focus.
  HoverCard: () => (
    <HoverCard>
      <GradientSurface style={{ padding: 18 }}>
        <button type="button">Active members</button>
      </GradientSurface>
    </HoverCard>
  ),
};

/**
 * Makes one group for each control and one specimen for each touch, 15 by 4, or 60 in all. For
 * Toggle and `pressed`, the draw function receives "Toggle, pressed"; for undefined it receives
 * "Toggle, at rest". The same fallback supplies the key, as React counts an undefined key as
 * missing.
 */
function Touched() {
  return Object.entries(touchables).map(([name, draw]) => (
    <Group key={name} title={name} columns={touches.length}>
      {touches.map((touch) => (
        <Specimen key={touch ?? 'at rest'} name={touch ?? 'at rest'} touch={touch}>
          {draw(`${name}, ${touch ?? 'at rest'}`)}
        </Specimen>
      ))}
    </Group>
  ));
}

/**
 * The ids are what the tab row stores as its active tab. Settings has no icon, which shows a tab
 * with text alone beside three with icons.
 */
const tabs = [
  { id: 'stats', label: 'Overview', icon: <Notification size={18} /> },
  { id: 'chats', label: 'Chats', icon: <Message size={18} /> },
  { id: 'users', label: 'Team', icon: <Users size={18} /> },
  { id: 'settings', label: 'Settings' },
];

/**
 * There is a single panel, whose ids follow the active tab: for `chats` it is `tabpanel-chats`,
 * labelled by `tab-chats`. That link for screen readers holds only while the tabs themselves carry
 * ids of the same form, so both have to change together.
 */
function TabRow() {
  const [active, setActive] = useState('chats');
  return (
    <Group title="Tabs">
      <Specimen name="one of four is active" wide>
        <Tabs tabs={tabs} activeTab={active} onChange={setActive} />
        <div
          role="tabpanel"
          id={`tabpanel-${active}`}
          aria-labelledby={`tab-${active}`}
          style={{ padding: 16 }}
        >
          {tabs.find(({ id }) => id === active)?.label}
        </div>
      </Specimen>
    </Group>
  );
}

/**
 * The pages are passed as components and not called here, so their hooks run only when React
 * renders them.
 */
export const controls: CatalogueEntry[] = [
  { id: 'buttons', title: 'Buttons', Content: Buttons },
  { id: 'icon-buttons', title: 'Icon buttons', Content: IconButtons },
  { id: 'choices', title: 'Choices', Content: Choices },
  { id: 'fields', title: 'Fields', Content: Fields },
  { id: 'tabs', title: 'Tabs', Content: TabRow },
  { id: 'touched', title: 'Hovered, pressed and focused', Content: Touched },
];
