import type { Td } from '../../telegram/mirror';

interface Replacement {
  /** The placeholder's position in the template. */
  start: number;
  end: number;
  /** The length of what replaces it. */
  length: number;
}

/** Fills in the placeholders, such as "{name}", and moves the formatting with the text. Offsets are UTF-16 code units. */
export function renderMessageTemplate(
  template: string,
  entities: readonly Td.textEntity[],
  variables: Readonly<Record<string, string>>,
): Td.formattedText {
  const replacements: Replacement[] = [];
  const text = template.replace(/\{([^{}]+)\}/g, (placeholder, name: string, start: number) => {
    const value = (Object.hasOwn(variables, name.trim()) && variables[name.trim()]) || '';
    replacements.push({ start, end: start + placeholder.length, length: value.length });
    return value;
  });
  const moved = entities.map((entity) => {
    const offset = mapPosition(entity.offset, replacements, 'start');
    return {
      ...entity,
      offset,
      length: mapPosition(entity.offset + entity.length, replacements, 'end') - offset,
    };
  });
  return {
    _: 'formattedText',
    text,
    entities: moved.filter(({ length }) => length > 0).sort((a, b) => a.offset - b.offset),
  };
}

/** A boundary inside a placeholder moves outwards, so that the formatting covers the whole value. */
function mapPosition(position: number, replacements: readonly Replacement[], edge: 'start' | 'end'): number {
  let shift = 0;
  for (const { start, end, length } of replacements) {
    if (position <= start) break;
    if (position < end) return start + shift + (edge === 'end' ? length : 0);
    shift += length - (end - start);
  }
  return position + shift;
}
