import type { ChecklistMode, QuestState, RespondError } from '../../api/tasks/checklists.ts'

export interface Answer {
  userID: number
  activeUserID: number
  state: QuestState
  response: string | null
  comment: string | null
  createTime: number
}

/** Returns the fields of the answer, without the others of a database row or request. */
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
  /** Whether the user may overwrite the answers of others. */
  isManager: boolean
}

/** An answer that was sent, with what its device knew about the previous one. */
export interface Attempt {
  answer: Answer
  /** When the previous answer was given, if the device knew one. */
  previousTime?: number
  /** The note of the previous answer, if the device knew one. */
  previousNote?: string | null
  now: number
  /** Seconds after which an answer can't be changed any more. Undefined if there is no limit. */
  timeLimit: number | undefined
}

/** Whether two answers are equal, as in a retry after the response was lost. */
export const isSameAnswer = (answer: Answer, other: Answer) =>
  answer.userID === other.userID &&
  answer.activeUserID === other.activeUserID &&
  answer.state === other.state &&
  (answer.response ?? '') === (other.response ?? '') &&
  (answer.comment ?? '') === (other.comment ?? '')

/** Returns why an answer is rejected, or null. `existing` is the current answer. */
export function rejectionOf(attempt: Attempt, existing: Answer | undefined, by: Answerer): RespondError | null {
  const { answer, previousTime, previousNote, now, timeLimit } = attempt
  if (!by.isRecipient && !by.isManager) return 'userIsNotARecipient'
  if (!existing || isSameAnswer(answer, existing)) return null
  const isNoteSeen = (previousNote ?? '') === (existing.comment ?? '')
  if (existing.state === 'unset') return isNoteSeen ? null : 'otherResponseInMeantime'
  if (existing.activeUserID !== by.userID && !by.isManager) return 'noChangeAllowed'
  // A queued answer counts from when it was given.
  const given = Math.min(answer.createTime, now)
  if (timeLimit !== undefined && given - existing.createTime > timeLimit) return 'noChangeAllowed'
  // Reject the answer if its device didn't know the current one. Answers may arrive late, so compare the time of the
  // previous answer. A change of its note doesn't change that time, so compare the notes, too.
  return isNoteSeen && previousTime === existing.createTime ? null : 'otherResponseInMeantime'
}

/** Whether the item is answered for this user. In mode "each" only their own answer counts, otherwise anybody's. */
export const isAnswered = (mode: ChecklistMode, answers: Pick<Answer, 'userID' | 'state'>[], userID: number): boolean =>
  (answers.find(answer => mode !== 'each' || answer.userID === userID)?.state ?? 'unset') !== 'unset'
