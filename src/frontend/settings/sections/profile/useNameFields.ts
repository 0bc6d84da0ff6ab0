/*
 * Keeps typed names apart from the saved ones and saves both names together when either field is
 * left. `bind` supplies the props of one field. Leaving it appends a `save` to the promise chain
 * in `saves`, so a save starts after the previous one has ended and compares with the user then in
 * the store.
 */
import { type ChangeEvent, type KeyboardEvent, useRef, useState } from 'react';
import { logFailureAs } from '../../../foundation/observability';
import { useUserStore } from '../../../foundation/stores';
import { type Names, saveNames } from './requests';
import { useLeavingField } from './useLeavingField';

const tidy = (text: string) => text.trim().replace(/\s+/g, ' ');

/** Each field shows the saved name unless it has been typed into, so no answer overwrites what is typed. */
export function useNameFields({ first_name, last_name }: Names) {
  // A missing key means the field is untouched and shows the saved name, whereas '' is a text the
  // user has typed.
  const [typed, setTyped] = useState<Partial<Names>>({});
  const saves = useRef(Promise.resolve());
  const names = { first_name, last_name, ...typed };

  async function save(left: Partial<Names>): Promise<void> {
    const { user } = useUserStore.getState();
    if (!user) return;
    const wanted = {
      first_name: tidy(left.first_name ?? user.first_name),
      last_name: tidy(left.last_name ?? user.last_name),
    };
    if (wanted.first_name && (wanted.first_name !== user.first_name || wanted.last_name !== user.last_name)) {
      await saveNames(wanted).catch(logFailureAs('ProfileSettings: failed to save name'));
    }
    // With an empty first name nothing is sent, so a typed last name is kept and just the first
    // name falls back.
    const settled: (keyof Names)[] = wanted.first_name ? ['first_name', 'last_name'] : ['first_name'];
    setTyped((now) => {
      const rest = { ...now };
      // Text typed on during the save differs from what was left, so it stays.
      for (const field of settled) if (now[field] === left[field]) delete rest[field];
      return rest;
    });
  }

  const leaving = useLeavingField(() => {
    saves.current = saves.current.then(() => save(typed));
  });

  const bind = (field: keyof Names) => ({
    value: names[field],
    onChange: ({ target: { value } }: ChangeEvent<HTMLInputElement>) =>
      setTyped((now) => ({ ...now, [field]: value })),
    ...leaving,
    onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
      if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
      event.preventDefault();
      event.currentTarget.blur();
    },
  });
  return { names, bind };
}
