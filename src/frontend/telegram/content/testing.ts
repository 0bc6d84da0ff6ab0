/*
 * Builds TDLib formatted texts and entities from a few plain values.
 */
import type * as Td from 'tdlib-types';

type EntityName = Td.TextEntityType['_'] extends `textEntityType${infer Name}` ? Name : never;

/**
 * `entity('Bold', 0, 4)` gets the type `textEntityTypeBold`. The cast hides omissions, so `fields`
 * must bring what that type requires.
 */
export const entity = (name: EntityName, offset: number, length: number, fields: object = {}) =>
  ({ _: 'textEntity', offset, length, type: { _: `textEntityType${name}`, ...fields } }) as Td.textEntity;

export const formatted = (text: string, ...entities: Td.textEntity[]): Td.formattedText => ({
  _: 'formattedText',
  text,
  entities,
});
