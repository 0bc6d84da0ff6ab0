import { act, screen } from '@testing-library/react';
import { useLocation } from 'react-router';
import { expect, it } from 'vitest';
import { useMainChatStore } from '../stores';
import { currentPath, renderInPage, scriptBridge } from '../testing';
import { closeChat, navigate, openChat, openNotifiedChat, paths } from '.';

scriptBridge();

function Address() {
  const { pathname, search, key } = useLocation();
  return <output title={key}>{pathname + search}</output>;
}

it('moves the router from outside React, also to the address it is at', () => {
  renderInPage(<Address />);
  act(() => navigate(paths.settings));
  const address = screen.getByRole('status');
  expect(address.textContent).toBe('/settings');

  const [visit, entries] = [address.title, history.length];
  act(() => navigate(paths.settings, { replace: true }));
  expect(address.title).not.toBe(visit);
  expect(history.length).toBe(entries);
});

it('selects the chat that it opens, and ignores an id that is no number', () => {
  const selected = () => useMainChatStore.getState().mainSelectedChatId;
  renderInPage(<Address />);
  act(() => openChat('-100123'));
  openChat('nobody');
  expect([currentPath(), selected()]).toEqual(['/?chatId=-100123', -100123]);
  act(() => openNotifiedChat(7));
  expect(currentPath()).toMatch(/^\/\?chatId=7&notificationAt=\d+$/);
  act(closeChat);
  expect([currentPath(), selected()]).toEqual(['/?chatId=clear', null]);
});
