import type { AddMembersPickerProps, MemberItem } from '../../telegram/pickers';

/** Reports each person's progress to the caller, unless the user, workspace or target has changed. */
export interface Reporter {
  adding(users: readonly MemberItem[]): void;
  added(users: readonly MemberItem[]): void;
  failed(users: readonly MemberItem[], error: unknown): void;
}

/** What the flow passes to the steps of each type. */
export interface StepProps {
  /** The workspace, subgroup or chat. */
  entityId: string;
  /** For the member picker. `headerSlot` and `isSubmitDisabled` show when adding is blocked. */
  picker: Pick<
    AddMembersPickerProps,
    'existingMembers' | 'existingMemberIds' | 'allowedUsers' | 'headerSlot' | 'isSubmitDisabled'
  >;
  report: Reporter;
  close(): void;
}
