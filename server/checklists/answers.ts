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

/** The user who answers. */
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

/** Whether two answers have the same state, value and note. They may come from different users. */
export const hasSameContent = (answer: Answer, other: Answer) =>
  answer.state === other.state &&
  (answer.response ?? '') === (other.response ?? '') &&
  (answer.comment ?? '') === (other.comment ?? '')

/** Whether two answers are equal, as in a retry after the response was lost. */
export const isSameAnswer = (answer: Answer, other: Answer) =>
  answer.userID === other.userID && answer.activeUserID === other.activeUserID && hasSameContent(answer, other)

/** Returns why an answer is rejected, or null. `existing` is the current answer. */
export function rejectionOf(attempt: Attempt, existing: Answer | undefined, answerer: Answerer): RespondError | null {
  const { answer, previousTime, previousNote, now, timeLimit } = attempt
  if (!answerer.isRecipient && !answerer.isManager) return 'userIsNotARecipient'
  if (!existing || isSameAnswer(answer, existing)) return null
  // Reject the answer if its device didn't know the current one. Answers may arrive late, so compare the time of the
  // previous answer. A change of its note doesn't change that time, so compare the notes, too.
  const isNoteKnown = (previousNote ?? '') === (existing.comment ?? '')
  if (existing.state === 'unset') return isNoteKnown ? null : 'otherResponseInMeantime'
  if (existing.activeUserID !== answerer.userID && !answerer.isManager) return 'noChangeAllowed'
  // A queued answer counts from when it was given.
  const answerTime = Math.min(answer.createTime, now)
  const isTooLate = timeLimit !== undefined && answerTime - existing.createTime > timeLimit
  if (isTooLate) return 'noChangeAllowed'
  const isAnswerKnown = isNoteKnown && previousTime === existing.createTime
  return isAnswerKnown ? null : 'otherResponseInMeantime'
}

/** Whether the item is answered for this user. In mode "each" only their own answer counts, otherwise anybody's. */
export function isAnswered(mode: ChecklistMode, answers: Pick<Answer, 'userID' | 'state'>[], userID: number): boolean {
  const answer = mode === 'each' ? answers.find(answer => answer.userID === userID) : answers[0]
  return answer !== undefined && answer.state !== 'unset'
}
