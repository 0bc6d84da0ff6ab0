/*
 * Checks that the profile dialog opens in the same step as the state change, although its content
 * is loaded lazily.
 */
import { act, screen } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { expect, it } from 'vitest';
import { renderInPage, scriptBridge } from '../../foundation/testing';
import { ActionDialogs } from './ActionDialogs';
import { ActionsController } from './actionsController';

scriptBridge();

it('opens a profile at once, not in the middle of a word that is typed while it loads', () => {
  const controller = new ActionsController();
  renderInPage(<ActionDialogs controller={controller} />);
  const user = { _: 'user', id: 7, first_name: 'Ada' } as Td.user;
  act(() => controller.state.setState({ dialog: { type: 'profile', user } }));
  // Queried without waiting on purpose: `findByRole` would also pass if the dialog appeared only
  // after the load.
  expect(screen.queryByRole('dialog', { name: 'User profile' })).not.toBeNull();
});
