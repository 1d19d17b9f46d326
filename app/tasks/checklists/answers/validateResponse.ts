import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import type { Quest, QuestResponse, QuestState } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import { storedNumber } from '@api/numbers.ts'
import { complaintAbout } from '@api/tasks/quests.ts'
import type { ChecklistApi, ChecklistRole } from '../checklistApi.ts'
import { isOpen, type ShownAnswer } from './shownAnswers.ts'

/** The words for what the server and this app call by a key. What has none is a text already. */
const messages: Record<string, () => string> = {
  NOT_ALLOWED_TO_CHECK: () => lang.t('You may not answer this checklist.', 'checklist'),
  NOT_ALLOWED_TO_CHANGE_FOREIGN_CHECK: () => lang.t('Somebody else has answered this already.', 'checklist'),
  NEED_REASON_FOR_SKIP: () => lang.t('Please enter why it is not needed.', 'checklist'),
  PLEASE_ENTER_PROBLEM: () => lang.t('Please enter what the problem is.', 'checklist'),
  NO_RESPONSE_ALLOWED: () => lang.t('You can’t enter text here.', 'checklist'),
  RESPONSE_REQUIRED: () => lang.t('Please enter an answer.', 'checklist'),
  otherResponseInMeantime: () =>
    lang.t('There was another response in the meantime. Please check before overwriting!', 'checklist'),
}
messages.userIsNotARecipient = messages.NOT_ALLOWED_TO_CHECK!
messages.noChangeAllowed = messages.NOT_ALLOWED_TO_CHANGE_FOREIGN_CHECK!

export const messageOf = (reason: string) => messages[reason]?.() ?? lang.t(reason, 'checklist')

/** These stay as they are, however often one answers. */
export const isFinal = (reason: string) => ['userIsNotARecipient', 'noChangeAllowed'].includes(reason)

const has = ({ recipients }: Pick<ChecklistApi, 'recipients'>, userID: Id, ...roles: ChecklistRole[]) =>
  roles.some(role => recipients[userID]?.roles.includes(role))

export const mayCheck = (api: Pick<ChecklistApi, 'recipients'>, userID: Id) =>
  has(api, userID, 'recipient', 'creater', 'admin')

/** Whether somebody else has answered. Only who put the question may put that right. */
export const isForeign = (api: Pick<ChecklistApi, 'recipients'>, answer: ShownAnswer, userID: Id) =>
  !isOpen(answer) &&
  Boolean(answer.activeUserID) &&
  !sameId(answer.activeUserID, userID) &&
  !has(api, userID, 'creater', 'admin')

/** Whether an answer has become too old to be changed; without a limit none does. */
export const blockedByReadOnly = (answer: ShownAnswer, limit: number | undefined, now: number) =>
  limit !== undefined && !isOpen(answer) && Boolean(answer.createTime) && now - answer.createTime! > limit

/** What a tap on an item makes of its answer. */
export const toggled = (state: ShownAnswer['state']): QuestState =>
  state === 'done' || state === 'problem' || state === 'skipped' ? 'unset' : 'done'

export const settled = (state: ShownAnswer['state']): QuestState => (state === 'partial' ? 'done' : state)

/** What a text makes of an answer. Whether an inspection is passed, only its buttons say. */
export function afterText({ questType, response }: Quest, state: ShownAnswer['state'], text: string): QuestState {
  if (text && state === 'unset' && questType !== 'status') return 'done'
  return !text && state === 'done' && response !== 'optional' ? 'unset' : settled(state)
}

/** What a photo makes of it: it proves a thing that is done by a tap, but is no number and no text. */
export function afterFile({ questType, response }: Quest, state: ShownAnswer['state']): QuestState {
  const isPlain = questType === 'quest' && (response === 'none' || response === 'optional')
  return state === 'unset' && isPlain ? 'done' : settled(state)
}

export type Given = Pick<QuestResponse, 'state' | 'response' | 'comment' | 'activeUserID'>

/** An answer that is complete in itself: a number as the server reads it, and no answer where a needed one was emptied. */
export function completed(quest: Quest, given: Given): Given {
  const isDone = given.state === 'done'
  if (quest.response === 'none') {
    return { ...given, response: given.state === 'problem' || given.state === 'skipped' ? given.response : null }
  }
  if (quest.response !== 'number') return given
  const number = storedNumber(given.response)
  if (number !== undefined) return { ...given, response: String(number) }
  return { ...given, response: null, state: isDone ? 'unset' : given.state }
}

/** None at all, or one that is too far, which only a problem may be. An empty field is right: it takes a number back. */
export function isWrongNumber(quest: Quest, text: string, state: ShownAnswer['state']): boolean {
  if (quest.response !== 'number' || !text.trim()) return false
  if (state === 'problem') return Number.isNaN(storedNumber(text))
  return Boolean(complaintAbout(quest, { state: 'done', response: text }))
}

/** What an answer still lacks, as a key or in words; nothing when it can go out. */
export function validateResponse(
  api: Pick<ChecklistApi, 'recipients'>,
  quest: Quest,
  given: Given,
  current: ShownAnswer,
): string | undefined {
  const { activeUserID } = given
  if (!mayCheck(api, activeUserID)) return 'NOT_ALLOWED_TO_CHECK'
  if (isForeign(api, current, activeUserID)) return 'NOT_ALLOWED_TO_CHANGE_FOREIGN_CHECK'
  return complaintAbout(quest, given)
}
