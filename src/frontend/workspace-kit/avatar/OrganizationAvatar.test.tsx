/*
 * Checks which picture sources an avatar accepts. A plain absolute path to a file directly in the
 * avatar cache is shown; other sources, among them paths with `..`, URLs and network shares, give
 * way to initials.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { OrganizationAvatar } from './OrganizationAvatar';

/**
 * Forty hexadecimal characters and an extension. The rejected paths use the same name, so it is
 * their location that decides.
 */
const FILE = `${'a1'.repeat(20)}.webp`;
const show = (avatarImage: string | null) =>
  render(<OrganizationAvatar organization={{ name: 'product team', avatarType: 'image', avatarImage }} />)
    .container;

afterEach(cleanup);

it.each([
  null,
  '/photos/passport.png',
  `/data/avatar-cache/../../photos/${FILE}`,
  `/photos/../avatar-cache/${FILE}`,
  `file:///photos/${FILE}`,
  `local-file:///data/avatar-cache/${FILE}`,
  `\\\\stranger\\share\\avatar-cache\\${FILE}`,
  `https://pictures.invalid/${FILE}`,
  'data:image/svg+xml,<svg/>',
])('shows initials in place of %s', (source) => {
  expect(show(source).textContent).toBe('PT');
  expect(screen.queryByRole('img')).toBeNull();
});

it.each([`/data/avatar-cache/${FILE}`, `C:\\data\\avatar-cache\\${FILE}`])(
  'shows %s until it fails to load',
  (source) => {
    const avatar = show(source);
    const picture = screen.getByAltText<HTMLImageElement>('Workspace avatar');
    expect(picture.src).toContain(FILE);
    // The path was accepted, so this covers a file that can't be loaded: the initials 'PT' must
    // take its place.
    fireEvent.error(picture);
    expect(avatar.textContent).toBe('PT');
  },
);
