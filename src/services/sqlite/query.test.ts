/*
 * Exercises the paging, limit, search, flag and transaction helpers, partly through real SQL on
 * one database of three folders. The tests share it and depend on their order. The last one
 * deletes folder 1 for good, which the paging and search tests still expect to find.
 */
import { expect, test } from 'vitest';
import { transaction } from './connection';
import { clampLimit, containsPattern, flag, readPage } from './query';
import { prepared } from './statements';
import { openTestDatabase } from './testing';

const db = openTestDatabase();
db.exec("INSERT INTO td_folders (folder_id, title) VALUES (1, 'Иван_1'), (2, 'ИВАНA1'), (3, '50%')");

test('a page tells whether another follows', () => {
  const read = (count: number) => db.prepare('SELECT folder_id FROM td_folders LIMIT ?').pluck().all(count);
  expect(readPage(2, read)).toEqual({ rows: [1, 2], hasMore: true });
  expect(readPage(3, read)).toEqual({ rows: [1, 2, 3], hasMore: false });
});

test('limits fall back to the default and are capped', () => {
  const limits = [0, -5, 0.9, Number.NaN, Number.POSITIVE_INFINITY, '20', undefined, 7.9, 500];
  // Infinity gives the default, not the cap, and 0.9 is first rounded down to 0.
  expect(limits.map((limit) => clampLimit(limit, 50, 200))).toEqual([50, 50, 50, 50, 50, 50, 50, 7, 200]);
});

test('a search finds any letter case and takes wildcards literally', () => {
  const find = (text: string) =>
    prepared(db, "SELECT folder_id FROM td_folders WHERE fold(title) LIKE ? ESCAPE '\\'")
      .pluck()
      .all(containsPattern(text));
  expect(find('иван')).toEqual([1, 2]);
  // Escaped, the underscore matches only itself; as a wildcard it would also match the fifth
  // character of folder 2's title.
  expect(find('ИВАН_')).toEqual([1]);
  expect(find('0%')).toEqual([3]);
  // Unescaped, this would make the pattern `%\%`, which finds folder 3, whose title ends in a
  // percent sign.
  expect(find('\\')).toEqual([]);
});

test('flags are read by truth value', () => {
  expect([1, 1n, '1', true, 'true'].every(flag)).toBe(true);
  expect([0, 0n, '0', false, 'false', '', null, undefined].some(flag)).toBe(false);
});

test('an inner transaction rolls back alone', () => {
  transaction(db, () => {
    db.exec('DELETE FROM td_folders WHERE folder_id = 1');
    // The error is caught inside the outer callback, so the outer transaction still commits its
    // own deletion.
    expect(() =>
      transaction(db, () => {
        db.exec('DELETE FROM td_folders');
        throw new Error('inner');
      }),
    ).toThrow('inner');
  });
  expect(db.prepare('SELECT folder_id FROM td_folders').pluck().all()).toEqual([2, 3]);
});
