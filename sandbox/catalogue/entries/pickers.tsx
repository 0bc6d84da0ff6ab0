/*
 * Shows the two-column picker, the tag picker in a drawer and a long list of people in the states
 * that the catalogue pictures. The working samples keep their choices in React state, pass them
 * down as props and replace them in the callbacks; the resting ones have fixed props and empty
 * callbacks. `pickers` gives each state an id and, where something must be opened first, the steps
 * to it. Those steps find their targets by text or accessible name, so a changed label here needs
 * the same change in its step.
 */
import { useState } from 'react';
import { Virtuoso } from 'react-virtuoso';
import { Add, CircleCheck, Message } from '../../../src/frontend/foundation/icons';
import {
  Badge,
  Button,
  Drawer,
  IconButton,
  PickerDialog,
  RoleTag,
  Stack,
  TagPicker,
  type TagPickerOption,
  Text,
  TwoColumnPicker,
  type TwoColumnPickerProps,
} from '../../../src/frontend/foundation/ui';
import { nameMatcher } from '../../../src/shared/fold';
import type { CatalogueEntry } from '../entry';
import { PersonRow } from '../PersonRow';
import { manyPeople, type Person, people } from '../people';
import { SampleScreen } from '../SampleScreen';

/**
 * Harbour Bot, the ninth of the ten people. The slice holds the same objects as `people`, so the
 * `includes` check in `onAddAll` works by identity: 10 people less this one leave 9 to add.
 */
const existing = people.slice(8, 9);

/**
 * Defined outside the components, so the pickers get the same function on each render.
 */
function personKey(person: Person): number {
  return person.id;
}

/**
 * Holds the search and the choice for as long as the dialog is mounted. It begins with the second
 * and third person chosen, so the submit button first reads "Add 2". Back, submit and close all
 * call `onClose`, and nothing is saved.
 */
function AddMembers({ onClose }: { onClose: () => void }) {
  const [query, setQuery] = useState('');
  const [selected, setSelected] = useState<Person[]>(people.slice(1, 3));
  const matches = nameMatcher(query);
  // The search narrows the available column alone. People who are chosen or already members stay
  // in this list; the picker learns of them from `selectedItems` and `existingItems`.
  const found = people.filter(({ name }) => matches(name));
  return (
    <PickerDialog title="Add members" onClose={onClose}>
      <TwoColumnPicker
        stepInfo={{ current: 2, total: 2, suffix: '(optional)' }}
        title="Add members"
        description="They can read the subgroup’s chats as soon as they accept."
        showHelpIcon
        onHelpClick={() => {}}
        availableLabel="People you know"
        selectedLabel="To be added"
        availableItems={found}
        selectedItems={selected}
        existingItems={existing}
        getItemKey={personKey}
        getItemName={({ name }) => name}
        renderItem={(person, action) => (
          <PersonRow person={person}>
            {action === 'none' ? (
              <Text variant="caption" color="tertiary">
                Already a member
              </Text>
            ) : (
              <RoleTag variant="telegram-member" />
            )}
          </PersonRow>
        )}
        searchQuery={query}
        onSearchChange={setQuery}
        searchPlaceholder="Search by name"
        onAddItem={(person) => setSelected([...selected, person])}
        onRemoveItem={(person) => setSelected(selected.filter(({ id }) => id !== person.id))}
        onAddAll={() => setSelected(people.filter((person) => !existing.includes(person)))}
        onRemoveAll={() => setSelected([])}
        availableCountIncomplete
        onBack={onClose}
        onSubmit={onClose}
        submitButtonLabel={`Add ${selected.length}`}
      />
    </PickerDialog>
  );
}

/**
 * The dialog is mounted only while it is open, so each opening starts again from an empty search
 * and the same two chosen people.
 */
function Picker() {
  const [isOpen, setOpen] = useState(false);
  return (
    <SampleScreen>
      <Button size="sm" icon={<Add size={18} />} onClick={() => setOpen(true)}>
        Add members
      </Button>
      {isOpen && <AddMembers onClose={() => setOpen(false)} />}
    </SampleScreen>
  );
}

const noPeople: readonly Person[] = [];

/** The picker's texts when there is nothing to choose from, or nothing left to do. */
function PickerAtRest(props: Partial<TwoColumnPickerProps<Person>>) {
  // `props` is spread last, so an entry replaces just the defaults it names; a prop passed as
  // undefined would also replace its default. The callbacks do nothing, which keeps the state
  // fixed whatever is pressed.
  return (
    <PickerDialog title="Import chats" onClose={() => {}}>
      <TwoColumnPicker
        title="Import chats"
        description="Members of the workspace see what is written in them from now on."
        availableLabel="Your groups"
        selectedLabel="To be imported"
        availableItems={noPeople}
        selectedItems={noPeople}
        getItemKey={personKey}
        renderItem={(person) => <PersonRow person={person} />}
        searchQuery="harbor"
        onSearchChange={() => {}}
        onAddItem={() => {}}
        onRemoveItem={() => {}}
        onAddAll={() => {}}
        onRemoveAll={() => {}}
        onSubmit={() => {}}
        submitButtonLabel="Import"
        {...props}
      />
    </PickerDialog>
  );
}

/**
 * Ids follow the position, from company-0 to company-6, and index 4 makes Kiez Repair Café the one
 * archived entry.
 */
const companies: TagPickerOption[] = [
  'Northwind Relief',
  'Harbour Kitchen',
  'Field Notes',
  'Blue Lantern',
  'Kiez Repair Café',
  'Open Streets',
  'Riverside School',
].map((name, index) => ({ id: `company-${index}`, name, status: index === 4 ? 'archived' : 'active' }));

function Contact() {
  // The companies on offer and the chosen ones are two separate lists. The first two companies
  // start out in both.
  const [options, setOptions] = useState(companies);
  const [values, setValues] = useState(companies.slice(0, 2));
  return (
    <Stack spacing="2xl" style={{ padding: 24 }}>
      <Stack spacing="xs">
        <Stack direction="row" align="center" justify="space-between">
          <Text variant="h3">Marta Okafor</Text>
          <RoleTag variant="internal" />
        </Stack>
        <Text variant="body-small" color="secondary">
          Community lead, Lagos
        </Text>
      </Stack>
      <Stack direction="row" align="baseline" spacing="lg">
        <Text variant="details" color="tertiary">
          Company
        </Text>
        <TagPicker
          aria-label="Company"
          noun="company"
          placeholder="Company not set"
          values={values}
          options={options}
          onChange={setValues}
          onCreate={(name) => {
            const created = { id: `company-${options.length}`, name, status: 'active' };
            // The new company goes into both lists, so it is on offer and chosen at once.
            setOptions([...options, created]);
            setValues([...values, created]);
          }}
          canManage
          onRename={(option, name) => {
            // Entries are matched by id, because a rename puts a new object into each list and
            // identity no longer holds. Both setters take the function itself, so React hands it
            // the latest list. Field Notes (company-2) is not chosen at first, so renaming it then
            // changes the options alone.
            const rename = (list: TagPickerOption[]) =>
              list.map((entry) => (entry.id === option.id ? { ...entry, name } : entry));
            setOptions(rename);
            setValues(rename);
          }}
          onDelete={(option) => setOptions(options.filter(({ id }) => id !== option.id))}
          hasMore
          onLoadMore={() => {}}
        />
      </Stack>
    </Stack>
  );
}

/**
 * Three entries share this component and differ in their steps alone: one opens the drawer, one
 * goes on to the tag picker, and one to renaming inside it.
 */
function ContactDrawer() {
  const [isOpen, setOpen] = useState(false);
  return (
    <SampleScreen>
      <Button size="sm" onClick={() => setOpen(true)}>
        Open contact
      </Button>
      <Drawer isOpen={isOpen} onClose={() => setOpen(false)} title="Contact details">
        <Contact />
      </Drawer>
    </SampleScreen>
  );
}

/**
 * Built once when the module loads, so a render neither makes the 1000 people again nor hands
 * Virtuoso a new array.
 */
const longList = manyPeople(1000);

/**
 * Virtuoso renders just the rows in view and about 200 px beyond. It needs a bounded height to
 * know which rows those are, and the 100 % takes that from the parent. Rows are keyed by id, which
 * `manyPeople` keeps distinct at this size, and the badge counts from 1.
 */
function LongList() {
  return (
    <Virtuoso
      data={longList}
      computeItemKey={(_, person) => person.id}
      increaseViewportBy={200}
      style={{ height: '100%', background: 'var(--color-surface-dark)' }}
      itemContent={(index, person) => (
        <div style={{ padding: '0 24px' }}>
          <PersonRow person={person}>
            <Badge size="sm">{index + 1}</Badge>
            <IconButton aria-label={`Message ${person.name}`}>
              <Message />
            </IconButton>
          </PersonRow>
        </div>
      )}
    />
  );
}

/**
 * The components written inline below are created once with this array, so React sees the same
 * component type on each render and does not mount them anew.
 */
export const pickers: CatalogueEntry[] = [
  {
    id: 'two-column-picker',
    title: 'Two-column picker',
    Content: Picker,
    isWindow: true,
    steps: [['press', 'Add members']],
  },
  {
    id: 'two-column-picker-empty',
    title: 'Two-column picker without items',
    // The message quotes the search text "harbor" that `PickerAtRest` passes as its default, so
    // the two must change together.
    Content: () => <PickerAtRest availableEmptyMessage="No group of yours is called “harbor”" />,
    isWindow: true,
  },
  {
    id: 'two-column-picker-busy',
    title: 'Two-column picker while it is busy, after a failure',
    // The columns get the first four people and the next two, so nobody stands in both.
    Content: () => (
      <PickerAtRest
        availableItems={people.slice(0, 4)}
        selectedItems={people.slice(4, 6)}
        isAddingAll
        selectionError="The last three groups could not be read. Try again in a minute."
      />
    ),
    isWindow: true,
  },
  {
    id: 'two-column-picker-done',
    title: 'Two-column picker with a result',
    Content: () => (
      <PickerAtRest
        successState={{
          show: true,
          icon: <CircleCheck size={64} strokeWidth={1} color="var(--color-success)" />,
          title: '12 groups imported',
          message: 'Their members were told.',
          actionLabel: 'Import more',
        }}
      />
    ),
    isWindow: true,
  },
  {
    id: 'tag-picker',
    title: 'Tag picker in a drawer',
    Content: ContactDrawer,
    isWindow: true,
    steps: [
      ['press', 'Open contact'],
      ['press', 'Company'],
    ],
  },
  {
    id: 'tag-picker-rename',
    title: 'Renaming in the tag picker',
    Content: ContactDrawer,
    isWindow: true,
    steps: [
      ['press', 'Open contact'],
      ['press', 'Company'],
      ['press', 'Rename Field Notes'],
    ],
  },
  {
    id: 'drawer',
    title: 'Drawer',
    Content: ContactDrawer,
    isWindow: true,
    steps: [['press', 'Open contact']],
  },
  { id: 'long-list', title: 'Long list', Content: LongList, isWindow: true },
];
