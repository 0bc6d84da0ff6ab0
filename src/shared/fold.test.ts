import { describe, expect, test } from 'vitest';
import { foldText, nameMatcher } from './fold';

describe('names are found by what people type for them', () => {
  test.each([
    ['José García', 'jose', 'JOSÉ', 'garcia', 'jose\u0301'],
    ['Jose', 'josé'],
    ['Renée', 'renee'],
    ['Артём', 'артем', 'АРТЁМ'],
    ['Nguyễn Hồng', 'nguyen hong', 'nguyễn', 'hông'],
    ['Đặng Øster', 'dang', 'oster'],
    ['Łukasz', 'lukasz', 'łuk'],
    ['Öykü Işık', 'oyku', 'isik', 'ÖYKÜ'],
    ['İstanbul', 'istanbul', 'ISTANBUL'],
    ['Straße', 'strasse', 'STRASSE', 'straß'],
    ['Bjarne Kjær', 'kjaer'],
    ['علی کاظمی', 'علي', 'على', 'كاظمي'],
    ['أحمد', 'احمد'],
    ['Κώστας', 'κωστας', 'ΚΩΣΤΑΣ', 'κωστασ'],
    ['Мар’яна', "мар'яна"],
    ['𝓐𝓷𝓷𝓪', 'anna'],
    ['हिन्दी', 'हिन्दी'],
  ])('%s', (name, ...typed) => {
    expect(typed.filter((text) => !nameMatcher(` ${text} `)('', null, name))).toEqual([]);
    expect(foldText(foldText(name))).toBe(foldText(name));
  });
});

test.each([
  ['Андрей', 'андреи'],
  ['हिन्दी', 'हन्द'],
  ['José', 'josue'],
  ['が', 'か'],
])('%s is another word than %s', (name, typed) => {
  expect(nameMatcher(typed)(name)).toBe(false);
});

test('nothing typed finds everything, also what has no name', () => {
  expect(nameMatcher('  ')(null)).toBe(true);
  expect(nameMatcher('a')(null, undefined)).toBe(false);
});
