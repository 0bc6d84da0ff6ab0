/*
 * Puts one overlong text into every component of a table and shows each in a box of 280 pixels,
 * where poor wrapping or cutting is easy to see. The table holds finished elements, made once when
 * the module loads, and the page only lays them out.
 */
import type { ReactNode } from 'react';
import { Add } from '../../../src/frontend/foundation/icons';
import {
  Alert,
  Button,
  Checkbox,
  FieldInput,
  RoleTag,
  Select,
  Tabs,
  TagPicker,
  Text,
} from '../../../src/frontend/foundation/ui';
import type { CatalogueEntry } from '../entry';
import { PersonRow } from '../PersonRow';
import { people } from '../people';
import { Group, Specimen } from '../Specimen';

/**
 * Starts with one very long word and goes on with short ones, so it tests both a break inside a
 * word and the usual wrapping between words.
 */
const sentence = 'Donaudampfschifffahrtsgesellschaft and everybody who ever worked with it';
/**
 * Leaves every control at its fixed value, so the long text stays in view whatever is pressed.
 */
const nothing = () => {};

/** Every component that shows people's texts, in a space that is too narrow for them. */
const specimens: Record<string, ReactNode> = {
  'Text, truncate': <Text truncate>{sentence}</Text>,
  'Button, fullWidth': <Button fullWidth>{sentence}</Button>,
  'Button, with icon': <Button icon={<Add size={18} />}>{sentence}</Button>,
  Checkbox: <Checkbox checked onChange={nothing} label={sentence} />,
  'Checkbox, pill': <Checkbox checked onChange={nothing} label={sentence} variant="pill" />,
  Select: (
    <Select
      options={[{ value: 'one', label: sentence }]}
      value="one"
      onChange={nothing}
      aria-label="Choice"
    />
  ),
  FieldInput: <FieldInput label={sentence} defaultValue={sentence} error={sentence} />,
  Tabs: (
    <Tabs
      tabs={[
        { id: 'long', label: sentence },
        { id: 'short', label: 'Chats' },
      ]}
      activeTab="long"
      onChange={nothing}
    />
  ),
  RoleTag: <RoleTag label={sentence} showCaret />,
  TagPicker: (
    <TagPicker
      aria-label="Companies"
      values={[{ id: 'one', name: sentence, status: 'archived' }]}
      options={[]}
      onChange={nothing}
      onCreate={nothing}
    />
  ),
  Alert: <Alert severity="warning">{sentence}</Alert>,
  'Row of a list': (
    <PersonRow person={{ ...people[0]!, name: sentence, detail: sentence }}>
      <RoleTag variant="admin" />
    </PersonRow>
  ),
};

/**
 * The fixed width sits on an inner box, so it stays at 280 pixels however wide the three columns
 * are.
 */
function LongTexts() {
  return (
    <Group title="In 280 pixels" columns={3}>
      {Object.entries(specimens).map(([name, content]) => (
        <Specimen key={name} name={name} wide>
          <div style={{ width: 280 }}>{content}</div>
        </Specimen>
      ))}
    </Group>
  );
}

export const longTexts: CatalogueEntry = { id: 'long-texts', title: 'Long texts', Content: LongTexts };
