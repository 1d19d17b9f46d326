import { hasValue, sameId } from '@/core/text.ts'
import type { UploadTicket } from '@api/entries/attachments.ts'
import type { ChecklistSubject, QuestRespondRequest, QuestResponse } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import type { KeptFile } from './answerFiles.ts'

/** An answer that the server has not confirmed yet. */
export interface PendingAnswer {
  key: string
  place: string
  apiBase: string
  request: Omit<QuestRespondRequest, 'responseTime' | 'ticket'> & Pick<QuestResponse, 'userID' | 'activeUserID'>
  /**
   * Time in Unix seconds since which the answer has been delayed, because sending it or an earlier answer has failed.
   */
  responseTime?: number
  /** How often the server failed to process the answer, and when it first failed. */
  faults?: number
  firstFault?: number
  files?: KeptFile[]
  /** Upload session of these files, or one in which stored files were removed. */
  ticket?: UploadTicket
  /** Number of files that were already uploaded with this ticket. */
  uploaded?: number
  /** The uploaded files of the item's previous answer, to which `files` are added. */
  pool?: { poolId?: Id | null; instanceID?: Id | null }
}

export type AnswerUpload = Pick<PendingAnswer, 'ticket' | 'uploaded'>

/** An answer that the server has rejected. It is kept until the user has seen the reason. */
export interface RejectedAnswer extends PendingAnswer {
  reasons: string[]
}

/** An implausible reading. It is sent only if the user confirms it. */
export interface Doubt {
  place: string
  questID: Id
  userID: Id
  text: string
  reason: string
  /** The answer that the reading would replace, as returned by `answerSummary()`. */
  former: string
}

/**
 * Checklist answers of one user that this device knows, but a loaded entry may not contain: they were given offline, or
 * after the entry was loaded. `currentAnswers()` shows them on top of the loaded ones.
 *
 * | List      | Contains                                         | Until                                             |
 * | --------- | ------------------------------------------------ | ------------------------------------------------- |
 * | `waiting` | answers to send, in the order they were given    | the server confirms or rejects them               |
 * | `held`    | texts and photos that need the room's tag first  | its scan lets `release()` move them to `waiting`  |
 * | `taken`   | the answers that the server has returned since   | newer ones replace them; limited to `maxTaken`    |
 * | `refused` | rejected answers, with the reason                | the user discards them, or answers the item again |
 * | `doubts`  | implausible readings, such as 9999 after 100     | the user corrects or confirms them                |
 *
 * Example: offline, the user checks an item, and clears it again. Both answers are in `waiting`. Later, the server
 * confirms the first one, which is then in `taken`. The second one has to name the answer that it replaces
 * (`formerResponse`), or the server rejects it. So `confirm()` sets that to the answer that the server has just
 * returned.
 */
export interface LocalAnswers {
  waiting: PendingAnswer[]
  held: PendingAnswer[]
  refused: RejectedAnswer[]
  doubts: Doubt[]
  taken: ConfirmedAnswer[]
  /** Photos for a reason or note that the user is still writing. `about` identifies the dialog. */
  explaining?: { about: string; files: KeptFile[] }
}

export interface ConfirmedAnswer {
  place: string
  response: QuestResponse
  /**
   * `formerResponse` of earlier versions with the same time: adding a note or photo doesn't change the time of an
   * answer. `isNewer()` needs them to recognize an outdated answer.
   */
  replaced?: QuestResponse['formerResponse'][]
}

export const noLocalAnswers: LocalAnswers = { waiting: [], held: [], refused: [], doubts: [], taken: [] }

const maxTaken = 300

/**
 * Returns the key under which the answers to a checklist are stored. It consists of IDs, since titles change.
 * Occurrences of a series share their checklist, but not their answers. The hotel's ID is left out, since it doesn't
 * identify an entry.
 */
export function checklistKey(apiBase: string, subject: ChecklistSubject): string {
  const ids = Object.entries(subject).filter(([name, id]) => /ID$/.test(name) && name !== 'quorlID' && hasValue(id))
  return [apiBase, ...ids.map(([name, id]) => `${name}=${String(id)}`).sort()].join(' ')
}

type AnswerRef = Pick<PendingAnswer, 'place' | 'request'>
const isSameItem = (a: AnswerRef, b: AnswerRef) => a.place === b.place && sameId(a.request.questID, b.request.questID)

export const add = (local: LocalAnswers, answer: PendingAnswer): LocalAnswers => ({
  ...local,
  waiting: [...local.waiting, answer],
  // A new answer dismisses the rejection of the previous one.
  refused: local.refused.filter(rejected => !isSameItem(rejected, answer)),
})

/**
 * Maximum number of answers that wait for a room's tag. Some rooms are never started, so their answers would wait
 * forever.
 */
const maxHeld = 100

export const hold = (local: LocalAnswers, answer: PendingAnswer): LocalAnswers => ({
  ...local,
  held: [...local.held, answer].slice(-maxHeld),
})

/**
 * Queues the held answers of a room after its tag was scanned. They get the current time, since work on the room starts
 * with its first answer, and couldn't start before.
 */
export function release(local: LocalAnswers, place: string, now: number): LocalAnswers {
  let next: LocalAnswers = { ...local, held: local.held.filter(answer => answer.place !== place) }
  const releasedAnswers = local.held.filter(answer => answer.place === place)
  for (const answer of releasedAnswers) {
    next = add(next, { ...answer, request: { ...answer.request, createTime: now } })
  }
  return next
}

type PreviousAnswer = QuestRespondRequest['formerResponse']

/**
 * Sets the previous answer that the next queued answer to this item refers to. The server compares it with the stored
 * one, so it must be what the server has just reported, not what this device assumed.
 */
function updatePreviousAnswer(
  waiting: PendingAnswer[],
  place: string,
  questID: Id,
  previousOfNext: (assumed: PreviousAnswer) => PreviousAnswer,
) {
  const nextAnswer = waiting.find(answer => answer.place === place && sameId(answer.request.questID, questID))
  return waiting.map(answer => {
    if (answer !== nextAnswer) return answer
    const { request } = answer
    return { ...answer, request: { ...request, formerResponse: previousOfNext(request.formerResponse) } }
  })
}

const withoutKey = <T extends PendingAnswer>(answers: T[], key: string) => answers.filter(answer => answer.key !== key)

/** Adds answers that the server has returned. They replace earlier ones of the same users to the same items. */
function mergeTaken(taken: ConfirmedAnswer[], place: string, responses: QuestResponse[]): ConfirmedAnswer[] {
  const replaces = (response: QuestResponse, known: ConfirmedAnswer) =>
    known.place === place &&
    sameId(known.response.questID, response.questID) &&
    sameId(known.response.userID, response.userID)
  const newAnswers = responses.map((response): ConfirmedAnswer => {
    const previous = taken.find(known => replaces(response, known))
    const hasSameTime = previous?.response.createTime === response.createTime
    if (!previous || !hasSameTime) return { place, response }
    // The time doesn't tell which of the two is newer, so remember what the earlier one has replaced.
    return { place, response, replaced: [...(previous.replaced ?? []), previous.response.formerResponse] }
  })
  const unchangedAnswers = taken.filter(known => !responses.some(response => replaces(response, known)))
  return [...unchangedAnswers, ...newAnswers].slice(-maxTaken)
}

/**
 * Removes a confirmed answer from the queue, and stores the answers that the server returned. If the checklist was
 * edited meanwhile, the item has a new ID on the server, while this device still uses the old one.
 */
export function confirm(
  local: LocalAnswers,
  { key, place, request }: PendingAnswer,
  serverAnswers: QuestResponse[],
): LocalAnswers {
  const [first, ...others] = serverAnswers
  const hasNewID = first && !others.length && !sameId(first.questID, request.questID)
  // Store the answer for both IDs.
  const changes = hasNewID ? [first, { ...first, questID: request.questID }] : serverAnswers

  function updateQueue(queuedAnswers: PendingAnswer[]): PendingAnswer[] {
    let updatedAnswers = queuedAnswers
    for (const response of changes) {
      updatedAnswers = updatePreviousAnswer(updatedAnswers, place, response.questID, assumed =>
        // Keep the note that the user saw when answering: a colleague may have changed it since.
        previousAnswerOf({ ...response, comment: assumed?.comment }),
      )
    }
    return updatedAnswers
  }

  return {
    ...local,
    waiting: updateQueue(withoutKey(local.waiting, key)),
    held: updateQueue(local.held),
    taken: mergeTaken(local.taken, place, changes),
  }
}

/** Marks a queued answer as rejected. `existing` is the answer that the server has instead. */
export function reject(
  local: LocalAnswers,
  answer: PendingAnswer,
  reasons: string[],
  existing: QuestResponse[] = [],
): LocalAnswers {
  const { place, request } = answer
  // The next queued answer to this item refers to the rejected one as its predecessor. Let it refer to the answer
  // before that instead.
  const skipRejected = (queuedAnswers: PendingAnswer[]) =>
    updatePreviousAnswer(queuedAnswers, place, request.questID, () => request.formerResponse)
  const waiting = skipRejected(withoutKey(local.waiting, answer.key))
  // A later answer to the same item is queued, so this rejection no longer matters.
  const isOutdated = waiting.some(later => isSameItem(later, answer))
  const otherRejected = local.refused.filter(rejected => !isSameItem(rejected, answer))
  return {
    ...local,
    waiting,
    held: skipRejected(local.held),
    refused: isOutdated ? otherRejected : [...otherRejected, { ...answer, reasons }],
    taken: mergeTaken(local.taken, place, existing),
  }
}

/**
 * Whether an answer has files. These need their own queue: on a weak connection they take minutes, or fail where texts
 * get through.
 */
export const hasFiles = ({ files }: PendingAnswer) => Boolean(files?.length)

/**
 * Marks answers as delayed after a failed attempt to send one. Offline, these are all answers. After a server error, or
 * if the answer has files, they are only those of the same checklist, since others may get through. The order stays.
 */
export function postpone(
  local: LocalAnswers,
  failedAnswer: PendingAnswer,
  now: number,
  isServerError: boolean,
): LocalAnswers {
  const delaysAll = !isServerError && !hasFiles(failedAnswer)
  const waiting = local.waiting.map(queued => {
    const answer = { ...queued }
    if (delaysAll || answer.place === failedAnswer.place) answer.responseTime ??= now
    if (isServerError && answer.key === failedAnswer.key) {
      answer.faults = (answer.faults ?? 0) + 1
      answer.firstFault ??= now
    }
    return answer
  })
  return { ...local, waiting }
}

/** Stores the progress of an upload, so that the next attempt can resume it. */
export const storeUpload = (local: LocalAnswers, { key }: PendingAnswer, upload: AnswerUpload): LocalAnswers => ({
  ...local,
  waiting: local.waiting.map(queued => (queued.key === key ? { ...queued, ...upload } : queued)),
})

export const discardRejected = (local: LocalAnswers, { key }: PendingAnswer): LocalAnswers => ({
  ...local,
  refused: withoutKey(local.refused, key),
})

/** Removes an implausible reading, or replaces it by the next one. */
export function replaceDoubt(local: LocalAnswers, previous?: Doubt, next?: Doubt): LocalAnswers {
  const isPrevious = (doubt: Doubt) => doubt.place === previous?.place && sameId(doubt.questID, previous.questID)
  const doubts = local.doubts.filter(doubt => !isPrevious(doubt))
  if (next) doubts.push(next)
  return { ...local, doubts }
}

/** Converts a queued answer to the server's format. */
export const responseOf = ({ request }: PendingAnswer): QuestResponse => ({ ...request, item: undefined })

/** Returns the fields by which the next answer refers to this one. */
export function previousAnswerOf(answer: Partial<QuestResponse>): PreviousAnswer {
  const { userID, activeUserID, state, response, comment, createTime } = answer
  return createTime ? { userID, activeUserID, state, response, comment, createTime } : null
}
