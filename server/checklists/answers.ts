import type { ChecklistMode, QuestState, RespondError } from '../../api/tasks/checklists.ts'

export interface Answer {
  userID: number
  activeUserID: number
  state: QuestState
  response: string | null
  comment: string | null
  createTime: number
}

/** The answer alone, without what else a row or a request carries. */
export const plainAnswer = ({ userID, activeUserID, state, response, comment, createTime }: Answer): Answer => ({
  userID,
  activeUserID,
  state,
  response,
  comment,
  createTime,
})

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
  /** The note that it takes the place of. */
  formerNote?: string | null
  now: number
  /** Seconds after which answers stay as they are; nothing where they don't. */
  timeLimit: number | undefined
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
  const { answer, formerTime, formerNote, now, timeLimit } = attempt
  if (!by.isRecipient && !by.isManager) return 'userIsNotARecipient'
  if (!existing || isSameAnswer(answer, existing)) return null
  const isNoteSeen = (formerNote ?? '') === (existing.comment ?? '')
  if (existing.state === 'unset') return isNoteSeen ? null : 'otherResponseInMeantime'
  if (existing.activeUserID !== by.userID && !by.isManager) return 'noChangeAllowed'
  // An answer that had to wait for a connection counts from when it was given.
  const given = Math.min(answer.createTime, now)
  if (timeLimit !== undefined && given - existing.createTime > timeLimit) return 'noChangeAllowed'
  // Nobody overwrites what she never saw. Answers may arrive long after they were given, so only this one's time tells;
  // a note leaves that as it was.
  return isNoteSeen && formerTime === existing.createTime ? null : 'otherResponseInMeantime'
}

/** Whose answers count: with "each" every recipient's own, else the first that there is. */
export const isAnswered = (mode: ChecklistMode, answers: Pick<Answer, 'userID' | 'state'>[], userID: number): boolean =>
  (answers.find(one => mode !== 'each' || one.userID === userID)?.state ?? 'unset') !== 'unset'
