/** The kinds of objects that Telegram sends before anything that refers to them. */
export type Subject = 'user' | 'chat' | 'supergroup' | 'basicGroup';

const subjectsByField: [ending: RegExp, subject: Subject][] = [
  [/(^|_)user_ids?$/, 'user'],
  [/(^|_)chat_ids?$/, 'chat'],
  [/(^|_)supergroup_id$/, 'supergroup'],
  [/(^|_)basic_group_id$/, 'basicGroup'],
];
const known = new Map<string, Subject | null>();

function subjectOf(field: string): Subject | null {
  let subject = known.get(field);
  if (subject === undefined) {
    subject = subjectsByField.find(([ending]) => ending.test(field))?.[1] ?? null;
    known.set(field, subject);
  }
  return subject;
}

/** Objects that describe a subject themselves; it must also be known before one of them is returned. */
const subjectsByType: Record<string, Subject | undefined> = {
  user: 'user',
  chat: 'chat',
  supergroup: 'supergroup',
  basicGroup: 'basicGroup',
};

/**
 * The object as Telegram sends it: a copy without empty fields. `meet` is called for every person, group and
 * chat that the object refers to.
 */
export function depart<Value>(value: Value, meet: (subject: Subject, id: number) => void): Value {
  return copy(value, meet) as Value;
}

function copy(value: unknown, meet: (subject: Subject, id: number) => void): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (Array.isArray(value)) return value.map((item) => copy(item, meet));
  const source = value as Record<string, unknown>;
  const described = subjectsByType[source._ as string];
  if (described) meet(described, Number(source.id));
  const result: Record<string, unknown> = {};
  for (const field in source) {
    const item = source[field];
    if (item === undefined || item === null) continue;
    const subject = subjectOf(field);
    if (subject) {
      for (const id of Array.isArray(item) ? item : [item]) if (id) meet(subject, Number(id));
    }
    result[field] = typeof item === 'object' ? copy(item, meet) : item;
  }
  return result;
}
