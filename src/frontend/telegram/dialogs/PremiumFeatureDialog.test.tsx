/*
 * Checks what PremiumFeatureDialog shows for a requested feature, with and without Premium. Each
 * test fills the user and prompt stores first and then renders the dialog, which takes no props.
 */
import { fireEvent, screen } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { expect, it } from 'vitest';
import { useUserStore } from '../../foundation/stores';
import { renderInPage, scriptBridge } from '../../foundation/testing';
import { type PremiumFeatureKey, usePremiumPromptStore } from '../preferences';
import { PremiumFeatureDialog } from './PremiumFeatureDialog';

scriptBridge();

/**
 * The casts allow a user with a single field, and keys that are not in PremiumFeatureKey.
 */
function prompt(feature: string, isPremium: boolean) {
  useUserStore.getState().setUser({ is_premium: isPremium } as Td.user);
  usePremiumPromptStore.getState().show(feature as PremiumFeatureKey);
  renderInPage(<PremiumFeatureDialog />);
}

it.each([
  ['folders', false, 'More Folders', true],
  ['folders', true, 'Limit Reached', false],
  ['customEmoji', true, 'Custom Emoji', false],
])('explains %s (Premium: %s) as "%s"', (feature, isPremium, name, compares) => {
  prompt(feature, isPremium);
  // textContent joins the comparison's cells without spaces, hence the run-together text.
  expect(screen.getByRole('dialog', { name }).textContent.includes('Free10Premium30')).toBe(compares);
  fireEvent.click(screen.getByRole('button', { name: 'Got it' }));
  expect(screen.queryByRole('dialog')).toBeNull();
});

// Every plain object inherits a property named constructor, so a bare lookup by key would find
// something for it.
it.each(['stories', 'constructor'])('stays closed for the unknown key %s', (feature) => {
  prompt(feature, false);
  expect(screen.queryByRole('dialog')).toBeNull();
});
