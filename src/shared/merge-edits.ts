import { sameJson } from './equality';
import { isRecord } from './records';

/**
 * Lays the edits that made `edited` from `base` over `current`, which others may have changed meanwhile. Records are
 * merged field by field. A list loses the removed items and gains the added ones, at its end.
 */
export function mergeEdits<Value>(base: Value, edited: Value, current: Value): Value {
  if (Array.isArray(base) && Array.isArray(edited) && Array.isArray(current)) {
    const kept = current.filter((item) => edited.includes(item) || !base.includes(item));
    const added = edited.filter((item) => !base.includes(item) && !current.includes(item));
    return [...kept, ...added] as Value;
  }
  if (isRecord(base) && isRecord(edited) && isRecord(current)) {
    const fields = Object.keys(edited).map((key) => [key, mergeEdits(base[key], edited[key], current[key])]);
    return { ...current, ...Object.fromEntries(fields) };
  }
  return sameJson(base, edited) ? current : edited;
}
