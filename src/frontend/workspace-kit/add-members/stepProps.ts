import type { AddMembersPickerProps, MemberItem } from '../../telegram/pickers';

/** Tells the flow's owner what becomes of people; silent once the user, workspace or target is another. */
export interface Reporter {
  adding(users: readonly MemberItem[]): void;
  added(users: readonly MemberItem[]): void;
  failed(users: readonly MemberItem[], error: unknown): void;
}

/** What the flow hands to the steps of each of its kinds. */
export interface StepProps {
  /** The workspace, subgroup or chat. */
  entityId: string;
  /** For the member picker. `headerSlot` and `isSubmitDisabled` tell when adding is blocked. */
  picker: Pick<
    AddMembersPickerProps,
    'existingMembers' | 'existingMemberIds' | 'allowedUsers' | 'headerSlot' | 'isSubmitDisabled'
  >;
  report: Reporter;
  close(): void;
}
