import type { ChecklistMode, QuestState, RespondError } from '../../api/checklists.ts'
import type { StoredQuest } from './checklists.ts'

export interface Answer {
  userID: number
  activeUserID: number
  state: QuestState
  response: string | null
  comment: string | null
  createTime: number
}

export interface Answerer {
  userID: number
  isRecipient: boolean
  /** May overwrite what others answered. */
  isManager: boolean
}

/** An answer on its way, with what its device had seen. */
export interface Attempt {
  answer: Answer
  /** When the answer that it replaces was given, as far as the device knew one. */
  formerTime?: number
  now: number
  /** Seconds after which answers stay as they are, or null. */
  timeLimit: number | null
}

/** Whether it says the same, as an answer does that is sent again because its reply was lost. */
export const isSameAnswer = (one: Answer, other: Answer) =>
  one.userID === other.userID &&
  one.activeUserID === other.activeUserID &&
  one.state === other.state &&
  (one.response ?? '') === (other.response ?? '') &&
  (one.comment ?? '') === (other.comment ?? '')

/** Why an answer is refused in view of the one that counts now, or null. */
export function refusalOf(attempt: Attempt, existing: Answer | undefined, by: Answerer): RespondError | null {
  const { answer, formerTime, now, timeLimit } = attempt
  if (!by.isRecipient && !by.isManager) return 'userIsNotARecipient'
  if (!existing || existing.state === 'unset' || isSameAnswer(answer, existing)) return null
  if (existing.activeUserID !== by.userID && !by.isManager) return 'noChangeAllowed'
  // An answer that had to wait for a connection counts from when it was given.
  const given = Math.min(answer.createTime, now)
  if (timeLimit !== null && given - existing.createTime > timeLimit) return 'noChangeAllowed'
  // Nobody overwrites what she never saw. Answers may arrive long after they were given, so only this one's time tells.
  return formerTime === existing.createTime ? null : 'otherResponseInMeantime'
}

const asNumber = (text: string) => (text.trim() ? Number(text.replace(',', '.')) : NaN)

/** What an answer lacks, in the words of the catalog, or null. */
export function complaintAbout(quest: StoredQuest, { state, response, comment }: Answer): string | null {
  const { questType, meta } = quest
  const hasReason = !!response || !!comment
  if (state === 'skipped' && !hasReason && questType !== 'status') return 'NEED_REASON_FOR_SKIP'
  if (state === 'problem' && !hasReason && (questType === 'quest' || quest.response === 'required')) {
    return 'PLEASE_ENTER_PROBLEM'
  }
  if (state !== 'done') return null
  if (quest.response === 'none') return response ? 'NO_RESPONSE_ALLOWED' : null
  if (quest.response === 'optional') return null
  if (!response) return 'RESPONSE_REQUIRED'
  if (quest.response === 'select') return meta.selectOptions?.includes(response) ? null : 'RESPONSE_REQUIRED'
  if (quest.response !== 'number') return null
  const number = asNumber(response)
  if (Number.isNaN(number)) return 'RESPONSE_REQUIRED'
  if (meta.numberMax && number > asNumber(meta.numberMax)) return 'The number is too big!'
  if (meta.numberMin && number < asNumber(meta.numberMin)) return 'The number is too small!'
  return null
}

/** What the check-all of a subheading answers: all up to the next one that are done by a tap. */
export function questsToCheck(quests: StoredQuest[], headline: StoredQuest): StoredQuest[] {
  const below = quests.slice(quests.indexOf(headline) + 1)
  const end = below.findIndex(quest => quest.questType === 'headline')
  return below
    .slice(0, end < 0 ? undefined : end)
    .filter(({ response, meta }) => ['none', 'optional'].includes(response) && !meta.nfcRequired && !meta.tagRequired)
}

/** Whose answers count: with "each" every recipient's own, else whichever there is. */
export const isAnswered = (mode: ChecklistMode, answers: Pick<Answer, 'userID' | 'state'>[], userID: number): boolean =>
  answers.some(one => one.state !== 'unset' && (mode !== 'each' || one.userID === userID))
