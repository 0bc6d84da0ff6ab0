/*
 * Turns an untyped request into a membership input of fixed shape, or throws. A table of tests
 * first checks each field by itself; then the rules that span fields are applied to the users once
 * duplicates are gone. The result is built anew from known fields, so anything else in the request
 * is dropped.
 */
import type { MembershipChatFailure, MembershipWorkflowInput } from '../../shared/membership-workflows';
import { isFilledText, isRecord } from '../../shared/records';

const MAX_USERS = 10_000;
const MAX_ERROR_CODE_LENGTH = 120;
const MAX_ERROR_MESSAGE_LENGTH = 1_000;

/**
 * Digits in a string: "12" passes, while "-12", "" and the number 12 fail.
 */
const isUserId = (value: unknown) => typeof value === 'string' && /^\d+$/.test(value);
/**
 * Unlike a user's id, a chat's id may be negative.
 */
const isChatId = (value: unknown) => typeof value === 'string' && /^-?\d+$/.test(value);
/**
 * The chat id may also arrive as a number here, which `shortened` later turns into a string.
 */
const isChatFailure = (value: unknown) =>
  isRecord(value) &&
  isChatId(String(value.chatId)) &&
  typeof value.errorCode === 'string' &&
  typeof value.errorMessage === 'string';

type Test = (value: unknown) => boolean;
/**
 * An empty list passes; for users it is refused later, by the count.
 */
const listOf = (test: Test) => (value: unknown) => Array.isArray(value) && value.every(test);
/**
 * Only undefined counts as absent, so a null list of chats is refused.
 */
const optional = (test: Test) => (value: unknown) => value === undefined || test(value);

const INVALID_OPERATION = 'Invalid membership operation';

/** The first field that fails its test determines the error. */
const checks: ReadonlyArray<[field: keyof MembershipWorkflowInput, test: Test, refusal: string]> = [
  ['requestId', isFilledText, INVALID_OPERATION],
  ['organizationId', isFilledText, INVALID_OPERATION],
  ['action', (action) => action === 'add' || action === 'remove', INVALID_OPERATION],
  ['userIds', listOf(isUserId), INVALID_OPERATION],
  ['subgroupId', optional(isFilledText), INVALID_OPERATION],
  ['chatIds', optional(listOf(isChatId)), 'Invalid chat targets'],
  ['preflightFailures', optional(listOf(isChatFailure)), 'Invalid preflight failures'],
  ['telegramOnly', optional((value) => typeof value === 'boolean'), 'Invalid operation mode'],
];

/**
 * Sorts as text, not by value: "9", "10", "9" become "10", "9". Any fixed order serves the
 * purpose.
 */
const sortedOnce = (ids: string[]) => [...new Set(ids)].sort();

const shortened = ({ chatId, errorCode, errorMessage }: MembershipChatFailure): MembershipChatFailure => ({
  chatId: String(chatId),
  errorCode: errorCode.slice(0, MAX_ERROR_CODE_LENGTH),
  errorMessage: errorMessage.slice(0, MAX_ERROR_MESSAGE_LENGTH),
});

/** Validates the page's input and normalises it, so that the same request always gives the same JSON text. */
export function normalizeWorkflowInput(raw: MembershipWorkflowInput): MembershipWorkflowInput {
  // The optional access makes a null request fail the first test with its plain message, instead
  // of raising a TypeError.
  const failed = checks.find(([field, test]) => !test(raw?.[field]));
  if (failed) throw new Error(failed[2]);
  const { requestId, organizationId, subgroupId, action, chatIds, preflightFailures } = raw;
  const userIds = sortedOnce(raw.userIds);
  // A removal takes exactly one user, with or without a subgroup; an addition needs a subgroup and
  // at least one user.
  const isValid = action === 'remove' ? userIds.length === 1 : subgroupId && userIds.length > 0;
  // The limit applies after duplicates are removed, so 10,001 ids with one repeated still pass.
  if (!isValid || userIds.length > MAX_USERS) throw new Error('Invalid membership targets');
  // Absent optional fields are left out, but a missing `telegramOnly` becomes false. An empty list
  // of chats is kept, so it stays distinct from none given.
  return {
    requestId,
    organizationId,
    ...(subgroupId && { subgroupId }),
    action,
    userIds,
    ...(chatIds && { chatIds: sortedOnce(chatIds) }),
    telegramOnly: raw.telegramOnly === true,
    ...(preflightFailures && { preflightFailures: preflightFailures.map(shortened) }),
  };
}
