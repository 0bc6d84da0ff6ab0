/*
 * Renders icon components into a DOM and judges them by the attributes of the `svg` that results,
 * so the tests hold for what a browser would receive and not for how an icon is built. One group
 * of checks goes through the drawing table, to tie it to the module's exports. The others take
 * single icons and cover what a caller may override, what stays fixed, and the ids that must
 * differ between copies on one page.
 */
import { render } from '@testing-library/react';
import { type ComponentType, createElement, type ReactElement } from 'react';
import { describe, expect, it } from 'vitest';
import { drawings } from './drawings';
import * as icons from './index';

function draw(element: ReactElement): SVGSVGElement {
  return render(element).container.querySelector('svg')!;
}

/**
 * Attributes are strings, hence the conversion; a missing one would become 0, which none of the
 * expected sizes is.
 */
const sizeOf = (svg: SVGSVGElement) => [svg.getAttribute('width'), svg.getAttribute('height')].map(Number);

it('exports every drawing under its display name', () => {
  const exported = icons as unknown as Record<string, ComponentType | undefined>;
  // Goes by the table, so a drawing that was added there but not exported fails here under its own
  // name.
  for (const name of Object.keys(drawings)) {
    expect(exported[name], name).toBeTypeOf('function');
    expect(draw(createElement(exported[name]!)).querySelector('path'), name).not.toBeNull();
  }
  expect(exported.Close?.displayName).toBe('Close');
});

it('is sized, coloured and labelled by its caller', () => {
  const plain = draw(<icons.Close />);
  expect(sizeOf(plain)).toEqual([24, 24]);
  expect(plain.getAttribute('stroke-width')).toBe('1.5');
  expect(plain.getAttribute('aria-hidden')).toBe('true');

  const own = draw(<icons.Close size={16} color="red" strokeWidth={2} aria-label="Close" data-x="1" />);
  expect(sizeOf(own)).toEqual([16, 16]);
  expect(own.getAttribute('color')).toBe('red');
  expect(own.getAttribute('stroke-width')).toBe('2');
  expect(own.hasAttribute('aria-hidden')).toBe(false);
  expect(own.dataset.x).toBe('1');
});

it('looks equally strong whatever square it is drawn in', () => {
  // Stroke width as a share of the view box: 1.5 in a box of 24 and 1.25 in one of 20 both give
  // 0.0625. `closest` starts at the path itself, so it finds the width wherever it is set.
  const strokeShare = (svg: SVGSVGElement) =>
    Number(svg.querySelector('path')!.closest('[stroke-width]')!.getAttribute('stroke-width')) /
    Number(svg.getAttribute('viewBox')!.split(' ')[2]);
  expect(strokeShare(draw(<icons.ArrowUp />))).toBeCloseTo(strokeShare(draw(<icons.ArrowDown />)));
  expect(strokeShare(draw(<icons.NewFolderIcon strokeWidth={1} />))).toBeCloseTo(
    strokeShare(draw(<icons.Folder strokeWidth={1} />)),
  );
});

it('keeps the fixed strokes of an icon', () => {
  const path = draw(<icons.CaretDown strokeWidth={5} />).querySelector('path')!;
  expect(path.getAttribute('stroke-width')).toBe('2');
});

it('gives every clip and gradient an id of its own', () => {
  const { container } = render(
    <>
      <icons.VideoLibrary />
      <icons.VideoLibrary />
      <icons.PremiumStar />
      <icons.PremiumStar />
    </>,
  );
  const ids = [...container.querySelectorAll('clipPath, linearGradient')].map((element) => element.id);
  // A set drops duplicates, so two copies sharing an id would leave fewer than 4.
  expect(new Set(ids).size).toBe(4);
  for (const id of ids) expect(container.innerHTML).toContain(`url(#${id})`);
});

describe('message status', () => {
  it('is 15 by 11 and keeps that shape at any size', () => {
    expect(sizeOf(draw(<icons.MessageClockIcon />))).toEqual([15, 11]);
    // The height follows from the width: 16 × 11 / 15 = 11.7333.
    expect(sizeOf(draw(<icons.MessageBubbleDeliveredIcons size={16} />))[1]).toBeCloseTo(11.7333, 3);
  });

  it('adds a second tick once read, and shows a failure in the error colour', () => {
    expect(draw(<icons.MessageBubbleDeliveredIcons />).querySelectorAll('path')).toHaveLength(1);
    expect(draw(<icons.MessageBubbleDeliveredIcons read />).querySelectorAll('path')).toHaveLength(2);
    expect(draw(<icons.MessageFailedIcon />).getAttribute('color')).toBe('var(--color-error)');
    expect(draw(<icons.MessageFailedIcon color="red" />).getAttribute('color')).toBe('red');
  });
});

it('mirrors and names the collapsed panel, with the caller keeping the last word', () => {
  // The caller's opacity must be merged with the mirroring, not replace it.
  const collapsed = draw(<icons.PanelCollapse collapsed style={{ opacity: 0.5 }} />);
  expect(collapsed.getAttribute('aria-label')).toBe('Expand');
  expect(collapsed.style.transform).toBe('scaleX(-1)');
  expect(collapsed.style.opacity).toBe('0.5');
  expect(draw(<icons.PanelCollapse aria-label="Hide chats" />).getAttribute('aria-label')).toBe('Hide chats');
});

it('fills the new folder and keeps its plus visible', () => {
  // The plus is the second path. On a filled folder it can't take the caller's colour, since it
  // would vanish in a surface of that same colour.
  const strokeOfPlus = (svg: SVGSVGElement) => svg.querySelectorAll('path')[1]!.getAttribute('stroke');
  expect(strokeOfPlus(draw(<icons.NewFolderIcon filled color="red" />))).toBe('#ffffff');
  expect(strokeOfPlus(draw(<icons.NewFolderIcon color="red" />))).toBe('red');
});
