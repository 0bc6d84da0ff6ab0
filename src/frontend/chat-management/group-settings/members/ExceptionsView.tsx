/*
 * Shows the members with individual restrictions and lets another be added. One component steps
 * through three screens: the list, a picker of members, and the restriction dialog for the person
 * picked. Saving returns to the list and reads it again, while cancelling the dialog returns to
 * the picker.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { Add } from '../../../foundation/icons';
import { Button, LoadMoreButton } from '../../../foundation/ui';
import type { ShownGroup } from '../../group-data';
import { ReadFailure } from '../../panel';
import { Quiet } from '../frame/controls';
import { SettingsFrame } from '../frame/SettingsFrame';
import { readingOf } from '../frame/settingsView';
import { RestrictUserDialog } from './RestrictUserDialog';
import { useMembersUnder } from './restrictions';
import { UserList } from './userRows';

/** The props of the two member lists that the permissions view opens. */
export interface MemberListViewProps {
  group: ShownGroup;
  /** Returns to the permissions. */
  onBack(): void;
  /** Closes the editor. */
  onCancel(): void;
}

export function ExceptionsView({ group, onBack, onCancel }: MemberListViewProps) {
  const { chat, members, administrators } = group;
  // Stays true while the dialog is open, which is why cancelling the dialog lands on the picker.
  const [isPicking, setPicking] = useState(false);
  const [chosen, setChosen] = useState<Td.user | null>(null);
  const restricted = useMembersUnder(chat, 'Restricted');

  // Tested before `isPicking`, since both hold once someone is picked; in the other order the
  // dialog would not appear.
  if (chosen) {
    // Clears both steps, so the list comes next, and refreshes it because the restriction just
    // saved is not in the value read earlier.
    const showList = () => {
      setChosen(null);
      setPicking(false);
      void restricted.refresh();
    };
    return (
      <RestrictUserDialog
        isException
        chat={chat}
        user={chosen}
        onSaved={showList}
        onCancel={() => setChosen(null)}
      />
    );
  }

  if (isPicking) {
    // Nobody is selectable until the administrators are known: a restriction would remove their rights.
    const taken = new Set([
      ...(restricted.value ?? []).map((user) => user.id),
      ...(administrators.value ?? []).map(({ user }) => user.id),
    ]);
    // Offers the loaded members who are not in `taken`: of members 1 to 4, with 1 an administrator
    // and 2 restricted, 3 and 4 remain. A failed read replaces the list only if no members were
    // loaded before. More pages can be loaded from here, so a person not listed yet may still
    // appear.
    return (
      <SettingsFrame
        title="Add Exception"
        tall
        reading={readingOf(administrators)}
        onBack={() => setPicking(false)}
        cancelLabel="Back"
        saveLabel={null}
      >
        {!members.loaded && members.error ? (
          <ReadFailure onRetry={members.reload} />
        ) : (
          <UserList
            isLong
            users={members.rows.map(({ user }) => user).filter((user) => !taken.has(user.id))}
            isLoading={members.loading}
            emptyText={members.loading ? 'Loading...' : 'No members available.'}
            onChoose={setChosen}
          />
        )}
        <LoadMoreButton list={members} />
      </SettingsFrame>
    );
  }

  // The add button waits for the restricted members, because the picker needs them to leave out
  // people who already have an exception.
  return (
    <SettingsFrame title="Exceptions" tall onBack={onBack} onCancel={onCancel}>
      {restricted.error ? (
        <ReadFailure onRetry={restricted.refresh} />
      ) : (
        <UserList
          users={restricted.value ?? []}
          isLoading={restricted.loading}
          emptyText={restricted.loading ? 'Loading...' : 'No exceptions found.'}
          endOf={() => <Quiet>Restricted</Quiet>}
        />
      )}
      <Button
        fullWidth
        variant="secondary"
        icon={<Add />}
        disabled={!restricted.value}
        onClick={() => setPicking(true)}
      >
        Add Exception
      </Button>
    </SettingsFrame>
  );
}
