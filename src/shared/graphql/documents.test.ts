/*
 * Checks the GraphQL documents gathered in `all`: parsing and printing each must give back the
 * same text, and each must carry exactly the fragments that it spreads. A second test compares the
 * workspace mutations with one another, so that they differ only in the operation in front of
 * their fragments.
 */
import { Kind, parse, print } from 'graphql';
import { describe, expect, it } from 'vitest';
import {
  activityOperations,
  startPrivilegedSessionDocument,
  syncDocuments,
  workspaceMutations,
  workspaceSubscriptions,
} from '.';

const all = [
  ...Object.values(syncDocuments),
  ...Object.values(workspaceSubscriptions),
  ...Object.values(workspaceMutations),
  ...Object.values(activityOperations).map(({ document }) => document),
  startPrivilegedSessionDocument,
];

/** The fragments that a document spreads without defining them, or defines without spreading them. */
function unmatchedFragments(text: string): string[] {
  // Inline fragments are no definitions of their own, so only named ones are collected here.
  const defined = parse(text).definitions.flatMap((definition) =>
    definition.kind === Kind.FRAGMENT_DEFINITION ? [definition.name.value] : [],
  );
  // The pattern wants a word character straight after the dots, so an inline `... on Subgroup`
  // does not count as a spread.
  const spread = new Set([...text.matchAll(/\.\.\.(\w+)/g)].map(([, name]) => name as string));
  // A fragment defined twice collapses in the set, and the two counts differ.
  expect(new Set(defined).size).toBe(defined.length);
  return [
    ...defined.filter((name) => !spread.has(name)),
    ...[...spread].filter((name) => !defined.includes(name)),
  ];
}

describe('the GraphQL documents', () => {
  it.each(all.map((text) => [text.split('\n')[0], text]))('%s is in printed form and complete', (_, text) => {
    expect(print(parse(text))).toBe(text);
    expect(unmatchedFragments(text)).toEqual([]);
  });

  it('sends every workspace mutation with one input and the same seven fragments', () => {
    const shapes = Object.entries(workspaceMutations).map(([field, text]) => {
      const name = field.charAt(0).toUpperCase() + field.slice(1);
      expect(text).toContain(`mutation ${name}($input: ${name}Input!) {\n  ${field}(input: $input) {`);
      // From the first fragment on, the text no longer depends on the mutation, so equal tails
      // leave one entry in the set below.
      return text.slice(text.indexOf('fragment '));
    });
    expect(shapes).toHaveLength(16);
    expect(new Set(shapes).size).toBe(1);
    expect([...(shapes[0] as string).matchAll(/^fragment (\w+)/gm)].map(([, name]) => name)).toEqual([
      'OrganizationFields',
      'SubgroupFields',
      'GroupChatFields',
      'MembershipFields',
      'OrgPatchPayloadFields',
      'OrgPatchEventFields',
      'OrgPatchBatchFields',
    ]);
  });
});
