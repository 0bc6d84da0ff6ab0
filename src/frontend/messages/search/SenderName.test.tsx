/*
 * Checks that a failed lookup is not remembered: the first mount shows the fallback, and a second
 * one asks the bridge again and shows the name it gets.
 */
import { render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { scriptBridge } from '../../foundation/testing';
import { SenderName } from './SenderName';

const bridge = scriptBridge();

it('asks again for a name whose lookup failed', async () => {
  bridge.fail('entity:user', 'offline');
  const { unmount } = render(<SenderName userId={9} />);
  await screen.findByText('Unknown');
  unmount();

  bridge.answer('entity:user', { _: 'user', id: 9, first_name: 'Ann' });
  const { container } = render(<SenderName userId={9} />);
  await screen.findByText('Ann');
  expect(container.textContent).toBe('Ann');
});
