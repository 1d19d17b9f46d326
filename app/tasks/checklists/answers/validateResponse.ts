import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Quest, QuestResponse, QuestState } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { parseStoredNumber } from '@api/numbers.ts'
import { findAnswerError } from '@api/tasks/quests.ts'
import type { ChecklistApi, ChecklistRole } from '../checklistApi.ts'
import { isOpen, type ShownAnswer } from './shownAnswers.ts'

/** Texts for the error keys of the server and this app. All other errors are texts already. */
const messages: Record<string, () => string> = {
  NOT_ALLOWED_TO_CHECK: () => lang.t('You don’t have permission to answer this checklist.', 'checklist'),
  NOT_ALLOWED_TO_CHANGE_FOREIGN_CHECK: () => lang.t('Someone else has already answered this.', 'checklist'),
  NEED_REASON_FOR_SKIP: () => lang.t('Please say why it’s not needed.', 'checklist'),
  PLEASE_ENTER_PROBLEM: () => lang.t('Please describe the problem.', 'checklist'),
  NO_RESPONSE_ALLOWED: () => lang.t('You can’t enter text here.', 'checklist'),
  RESPONSE_REQUIRED: () => lang.t('Please enter an answer.', 'checklist'),
  otherResponseInMeantime: () =>
    lang.t('There was another response in the meantime. Please check before overwriting!', 'checklist'),
}
messages.userIsNotARecipient = messages.NOT_ALLOWED_TO_CHECK!
messages.noChangeAllowed = messages.NOT_ALLOWED_TO_CHANGE_FOREIGN_CHECK!

export const messageOf = (reason: string) => messages[reason]?.() ?? lang.t(reason, 'checklist')

/** Whether the server will never accept this answer, not even if the user answers again. */
export const isFinalRejection = (reason: string) => ['userIsNotARecipient', 'noChangeAllowed'].includes(reason)

const has = ({ recipients }: Pick<ChecklistApi, 'recipients'>, userID: Id, ...roles: ChecklistRole[]) =>
  roles.some(role => recipients[userID]?.roles.includes(role))

export const canAnswer = (api: Pick<ChecklistApi, 'recipients'>, userID: Id) =>
  has(api, userID, 'recipient', 'creater', 'admin')

/** Whether somebody else has answered, so that the user can't. The author and administrators can change all answers. */
export const isAnsweredByOther = (api: Pick<ChecklistApi, 'recipients'>, answer: ShownAnswer, userID: Id) =>
  !isOpen(answer) &&
  Boolean(answer.activeUserID) &&
  !sameId(answer.activeUserID, userID) &&
  !has(api, userID, 'creater', 'admin')

/** Whether an answer is too old to be changed. `limit` is in seconds, undefined if there is none. */
export const blockedByReadOnly = (answer: ShownAnswer, limit: number | undefined, now: number) =>
  limit !== undefined && !isOpen(answer) && Boolean(answer.createTime) && now - answer.createTime! > limit

/** Returns the new state of a checklist item after a tap. */
export const stateAfterTap = (state: ShownAnswer['state']): QuestState =>
  state === 'done' || state === 'problem' || state === 'skipped' ? 'unset' : 'done'

export const withoutPartial = (state: ShownAnswer['state']): QuestState => (state === 'partial' ? 'done' : state)

/** Returns the new state of a checklist item after a text was entered. Inspections are passed only by their buttons. */
export function stateAfterText({ questType, response }: Quest, state: ShownAnswer['state'], text: string): QuestState {
  const isCompleted = text && state === 'unset' && questType !== 'status'
  if (isCompleted) return 'done'
  const isCleared = !text && state === 'done' && response !== 'optional'
  if (isCleared) return 'unset'
  return withoutPartial(state)
}

/**
 * Returns the state of an item after a photo was added: it completes items that need only a tap, but replaces no number
 * or text.
 */
export function stateAfterFile({ questType, response }: Quest, state: ShownAnswer['state']): QuestState {
  const isPlain = questType === 'quest' && (response === 'none' || response === 'optional')
  return state === 'unset' && isPlain ? 'done' : withoutPartial(state)
}

export type AnswerValues = Pick<QuestResponse, 'state' | 'response' | 'comment' | 'activeUserID'>

/**
 * Normalizes an answer: drops text that the item doesn't take, converts numbers to the server's format, and changes
 * "done" to "unset" if the number was emptied.
 */
export function normalizeAnswer(quest: Quest, answer: AnswerValues): AnswerValues {
  const { state, response } = answer
  if (quest.response === 'none') {
    // A problem or a skipped item may still have a text.
    const canHaveText = state === 'problem' || state === 'skipped'
    return { ...answer, response: canHaveText ? response : null }
  }
  if (quest.response !== 'number') return answer
  const number = parseStoredNumber(response)
  if (number !== undefined) return { ...answer, response: String(number) }
  return { ...answer, response: null, state: state === 'done' ? 'unset' : state }
}

/**
 * Whether the text isn't a number, or is out of range. A number that reports a problem may be out of range. An empty
 * field is valid, since it clears the number.
 */
export function isInvalidNumber(quest: Quest, text: string, state: ShownAnswer['state']): boolean {
  if (quest.response !== 'number' || !text.trim()) return false
  if (state === 'problem') return Number.isNaN(parseStoredNumber(text))
  return Boolean(findAnswerError(quest, { state: 'done', response: text }))
}

/** Returns what is wrong with an answer, as a key or text, or undefined if it can be sent. */
export function validateResponse(
  api: Pick<ChecklistApi, 'recipients'>,
  quest: Quest,
  answer: AnswerValues,
  current: ShownAnswer,
): string | undefined {
  const { activeUserID } = answer
  if (!canAnswer(api, activeUserID)) return 'NOT_ALLOWED_TO_CHECK'
  if (isAnsweredByOther(api, current, activeUserID)) return 'NOT_ALLOWED_TO_CHANGE_FOREIGN_CHECK'
  return findAnswerError(quest, answer)
}
