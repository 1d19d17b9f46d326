import { hasValue, sameId } from '@/core/text.ts'
import type { UploadTicket } from '@api/entries/attachments.ts'
import type { ChecklistSubject, QuestRespondRequest, QuestResponse } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import type { KeptFile } from './keptFiles.ts'

/** An answer that the server has not confirmed yet. */
export interface WaitingAnswer {
  key: string
  place: string
  apiBase: string
  request: Omit<QuestRespondRequest, 'responseTime' | 'ticket'> & Pick<QuestResponse, 'userID' | 'activeUserID'>
  /** Since when it has been delayed, in unix seconds. */
  responseTime?: number
  /** How often the server failed to process it, and when it first did. */
  faults?: number
  firstFault?: number
  files?: KeptFile[]
  /** Upload session of these files, or one in which stored files were removed. */
  ticket?: UploadTicket
  /** Number of files that were already uploaded with this ticket. */
  uploaded?: number
  /** Where the stored files of this answer belong. */
  pool?: { poolId?: Id | null; instanceID?: Id | null }
}

export type Upload = Pick<WaitingAnswer, 'ticket' | 'uploaded'>

/** An answer that the server has rejected. It is kept until the user has seen the reason. */
export interface RejectedAnswer extends WaitingAnswer {
  reasons: string[]
}

/** An implausible reading. It is sent only if the user confirms it. */
export interface Doubt {
  place: string
  questID: Id
  userID: Id
  text: string
  reason: string
  /** The answer that it would replace, as returned by `answerSummary()`. */
  former: string
}

/**
 * Checklist answers of one user that this device knows, but a loaded entry may not contain: they were given offline, or
 * after the entry was loaded.
 */
export interface AnswerLog {
  /** In the order in which they were given, and are sent. */
  waiting: WaitingAnswer[]
  /** Answers that need something else first, such as a scan of the room's tag. They are queued after that. */
  held: WaitingAnswer[]
  refused: RejectedAnswer[]
  doubts: Doubt[]
  /** The server's latest answers, so that entries opened from the cache are up to date. */
  taken: ConfirmedAnswer[]
  /** Photos for a reason that the user is still writing, and the item that it is about. */
  explaining?: { about: string; files: KeptFile[] }
}

export interface ConfirmedAnswer {
  place: string
  response: QuestResponse
  /**
   * Answers that earlier versions with the same time have replaced: a new note or photo doesn't change an answer's
   * time.
   */
  replaced?: QuestResponse['formerResponse'][]
}

export const emptyLog: AnswerLog = { waiting: [], held: [], refused: [], doubts: [], taken: [] }

const maxTaken = 300

/**
 * Returns the key under which the answers to a checklist are stored. It consists of IDs, since titles change.
 * Occurrences of a series share their checklist, but not their answers. The quorl's ID is omitted: it identifies no
 * entry.
 */
export function placeOf(apiBase: string, subject: ChecklistSubject): string {
  const ids = Object.entries(subject).filter(([name, id]) => /ID$/.test(name) && name !== 'quorlID' && hasValue(id))
  return [apiBase, ...ids.map(([name, id]) => `${name}=${String(id)}`).sort()].join(' ')
}

type Placed = Pick<WaitingAnswer, 'place' | 'request'>
const isSameItem = (a: Placed, b: Placed) => a.place === b.place && sameId(a.request.questID, b.request.questID)

export const add = (log: AnswerLog, answer: WaitingAnswer): AnswerLog => ({
  ...log,
  waiting: [...log.waiting, answer],
  // A new answer dismisses the rejection of the previous one.
  refused: log.refused.filter(rejected => !isSameItem(rejected, answer)),
})

/** Limited, since some rooms are never started. */
const maxHeld = 100

export const hold = (log: AnswerLog, answer: WaitingAnswer): AnswerLog => ({
  ...log,
  held: [...log.held, answer].slice(-maxHeld),
})

/**
 * Queues held answers with the current time: work on a room starts with its first answer, and couldn't start earlier.
 */
export const release = (log: AnswerLog, place: string, now: number): AnswerLog =>
  log.held
    .filter(heldAnswer => heldAnswer.place === place)
    .map(heldAnswer => ({ ...heldAnswer, request: { ...heldAnswer.request, createTime: now } }))
    .reduce<AnswerLog>(add, { ...log, held: log.held.filter(heldAnswer => heldAnswer.place !== place) })

type PreviousAnswer = QuestRespondRequest['formerResponse']

/**
 * Sets the previous answer that the next queued answer to this item refers to. The server compares it with the stored
 * one, so it must be what the server has just reported, not what this device assumed.
 */
function updatePreviousAnswer(
  waiting: WaitingAnswer[],
  place: string,
  questID: Id,
  previousOfNext: (assumed: PreviousAnswer) => PreviousAnswer,
) {
  const next = waiting.findIndex(answer => answer.place === place && sameId(answer.request.questID, questID))
  return waiting.map((answer, at) => {
    const { request } = answer
    return at === next
      ? { ...answer, request: { ...request, formerResponse: previousOfNext(request.formerResponse) } }
      : answer
  })
}

const withoutKey = <T extends WaitingAnswer>(answers: T[], key: string) => answers.filter(answer => answer.key !== key)

function mergeTaken(taken: ConfirmedAnswer[], place: string, responses: QuestResponse[]): ConfirmedAnswer[] {
  const replacedBy = (response: QuestResponse) => (known: ConfirmedAnswer) =>
    known.place === place &&
    sameId(known.response.questID, response.questID) &&
    sameId(known.response.userID, response.userID)
  const learned = responses.map((response): ConfirmedAnswer => {
    const old = taken.find(replacedBy(response))
    if (!old || old.response.createTime !== response.createTime) return { place, response }
    return { place, response, replaced: [...(old.replaced ?? []), old.response.formerResponse] }
  })
  const unchanged = taken.filter(known => !responses.some(response => replacedBy(response)(known)))
  return [...unchanged, ...learned].slice(-maxTaken)
}

/**
 * Removes a confirmed answer from the queue, and stores the answers that the server returned. If the checklist was
 * edited meanwhile, the item has a new ID on the server, while this device still uses the old one.
 */
export function confirm(
  log: AnswerLog,
  { key, place, request }: WaitingAnswer,
  serverAnswers: QuestResponse[],
): AnswerLog {
  const [first, ...others] = serverAnswers
  const isRenamed = first && !others.length && !sameId(first.questID, request.questID)
  const changes = isRenamed ? [first, { ...first, questID: request.questID }] : serverAnswers
  const updateWaiting = (answers: WaitingAnswer[]) =>
    changes.reduce(
      // Keep the note that the user saw when answering: a colleague may have changed it since.
      (all, response) =>
        updatePreviousAnswer(all, place, response.questID, seen =>
          previousAnswerOf({ ...response, comment: seen?.comment }),
        ),
      answers,
    )
  return {
    ...log,
    waiting: updateWaiting(withoutKey(log.waiting, key)),
    held: updateWaiting(log.held),
    taken: mergeTaken(log.taken, place, changes),
  }
}

/** Marks a queued answer as rejected. `existing` is the answer that the server has instead. */
export function reject(
  log: AnswerLog,
  answer: WaitingAnswer,
  reasons: string[],
  existing: QuestResponse[] = [],
): AnswerLog {
  const { place, request } = answer
  const goBack = (answers: WaitingAnswer[]) =>
    updatePreviousAnswer(answers, place, request.questID, () => request.formerResponse)
  const waiting = goBack(withoutKey(log.waiting, answer.key))
  // A later answer to the same item is queued, so this rejection no longer matters.
  const isOutdated = waiting.some(later => isSameItem(later, answer))
  const otherRejected = log.refused.filter(rejected => !isSameItem(rejected, answer))
  return {
    ...log,
    waiting,
    held: goBack(log.held),
    refused: isOutdated ? otherRejected : [...otherRejected, { ...answer, reasons }],
    taken: mergeTaken(log.taken, place, existing),
  }
}

/** Files need a queue of their own: on a weak connection they take minutes, or fail where texts get through. */
export const hasFiles = ({ files }: WaitingAnswer) => Boolean(files?.length)

/**
 * Marks an answer and those behind it as delayed: all when offline, else those of the same checklist. The order stays.
 */
export const postpone = (log: AnswerLog, answer: WaitingAnswer, now: number, isServerError: boolean): AnswerLog => ({
  ...log,
  waiting: log.waiting.map(queued => ({
    ...queued,
    ...(((!isServerError && !hasFiles(answer)) || queued.place === answer.place) && {
      responseTime: queued.responseTime ?? now,
    }),
    ...(isServerError &&
      queued.key === answer.key && { faults: (queued.faults ?? 0) + 1, firstFault: queued.firstFault ?? now }),
  })),
})

/** Stores the progress of an upload, so that the next attempt can resume it. */
export const storeUpload = (log: AnswerLog, { key }: WaitingAnswer, upload: Upload): AnswerLog => ({
  ...log,
  waiting: log.waiting.map(queued => (queued.key === key ? { ...queued, ...upload } : queued)),
})

export const discardRejected = (log: AnswerLog, { key }: WaitingAnswer): AnswerLog => ({
  ...log,
  refused: withoutKey(log.refused, key),
})

/** Removes an implausible reading, or replaces it by the next one. */
export const replaceDoubt = (log: AnswerLog, previous?: Doubt, next?: Doubt): AnswerLog => ({
  ...log,
  doubts: [
    ...log.doubts.filter(doubt => doubt.place !== previous?.place || !sameId(doubt.questID, previous.questID)),
    ...(next ? [next] : []),
  ],
})

/** Converts a queued answer to the server's format. */
export const responseOf = ({ request }: WaitingAnswer): QuestResponse => ({ ...request, item: undefined })

/** Returns the fields by which the next answer refers to this one. */
export function previousAnswerOf(answer: Partial<QuestResponse>): PreviousAnswer {
  const { userID, activeUserID, state, response, comment, createTime } = answer
  return createTime ? { userID, activeUserID, state, response, comment, createTime } : null
}
