import { hasValue, sameId } from '@/core/text.ts'
import type { UploadTicket } from '@api/entries/attachments.ts'
import type { ChecklistSubject, QuestRespondRequest, QuestResponse } from '@api/tasks/checklists.ts'
import type { Id } from '@api/common.ts'
import type { KeptFile } from './keptFiles.ts'

/** An answer that the server doesn't have yet. */
export interface WaitingAnswer {
  key: string
  place: string
  apiBase: string
  request: Omit<QuestRespondRequest, 'responseTime' | 'ticket'> & Pick<QuestResponse, 'userID' | 'activeUserID'>
  /** Since when it waits for a connection. */
  responseTime?: number
  /** How often the server failed over it, and when it did first. */
  faults?: number
  firstFault?: number
  files?: KeptFile[]
  /** Of a session in which files were taken off, or these began to go up. */
  ticket?: UploadTicket
  /** How many of the files the server has under it. */
  uploaded?: number
  /** Those that the item's answer has already. */
  pool?: { poolId?: Id | null; instanceID?: Id | null }
}

export type Upload = Pick<WaitingAnswer, 'ticket' | 'uploaded'>

/** An answer that the server sent back. It stays until its author has seen why. */
export interface RefusedAnswer extends WaitingAnswer {
  reasons: string[]
}

/** An odd reading. It is given once whoever typed it says that it is meant. */
export interface Doubt {
  place: string
  questID: Id
  userID: Id
  text: string
  reason: string
  /** What it takes the place of. */
  former: string
}

/**
 * What this device knows of one person's answers and no reading of an entry needs to tell: they were given where there
 * was no connection, or after the entry was read.
 */
export interface AnswerLog {
  /** In the order in which they were given, and are sent. */
  waiting: WaitingAnswer[]
  /** Written where something has to be done first, such as the scan of a room's tag: they join the others with it. */
  held: WaitingAnswer[]
  refused: RefusedAnswer[]
  doubts: Doubt[]
  /** What the server answered last, so that an entry that opens from the device isn't behind. */
  taken: TakenAnswer[]
  /** Photos for a reason that is still being written, and what it is about. */
  explaining?: { about: string; files: KeptFile[] }
}

export interface TakenAnswer {
  place: string
  response: QuestResponse
  /** What was there before its former one, where no time tells them apart: a note or a photo leaves that as it was. */
  replaced?: QuestResponse['formerResponse'][]
}

export const emptyLog: AnswerLog = { waiting: [], held: [], refused: [], doubts: [], taken: [] }

const mostTaken = 300

/** Two days of a series share their checklist but not their answers; titles change, and a quorl is no entry. */
export function placeOf(apiBase: string, subject: ChecklistSubject): string {
  const ids = Object.entries(subject).filter(([name, id]) => /ID$/.test(name) && name !== 'quorlID' && hasValue(id))
  return [apiBase, ...ids.map(([name, id]) => `${name}=${String(id)}`).sort()].join(' ')
}

type Placed = Pick<WaitingAnswer, 'place' | 'request'>
const isSameItem = (one: Placed, other: Placed) =>
  one.place === other.place && sameId(one.request.questID, other.request.questID)

export const add = (log: AnswerLog, answer: WaitingAnswer): AnswerLog => ({
  ...log,
  waiting: [...log.waiting, answer],
  // Who answers again has seen what became of the former answer.
  refused: log.refused.filter(one => !isSameItem(one, answer)),
})

/** Some rooms are never begun. */
const mostHeld = 100

export const hold = (log: AnswerLog, answer: WaitingAnswer): AnswerLog => ({
  ...log,
  held: [...log.held, answer].slice(-mostHeld),
})

/** They count from now on: a work begins with its first answer, and nobody could begin it before. */
export const release = (log: AnswerLog, place: string, now: number): AnswerLog =>
  log.held
    .filter(one => one.place === place)
    .map(one => ({ ...one, request: { ...one.request, createTime: now } }))
    .reduce<AnswerLog>(add, { ...log, held: log.held.filter(one => one.place !== place) })

type Former = QuestRespondRequest['formerResponse']

/**
 * The server compares what an answer replaces with what it has. For the next answer to the same item that is what it
 * has told just now, not what this device had assumed.
 */
function replaces(waiting: WaitingAnswer[], place: string, questID: Id, formerOfNext: (assumed: Former) => Former) {
  const next = waiting.findIndex(one => one.place === place && sameId(one.request.questID, questID))
  return waiting.map((one, at) => {
    const { request } = one
    return at === next ? { ...one, request: { ...request, formerResponse: formerOfNext(request.formerResponse) } } : one
  })
}

const without = <T extends WaitingAnswer>(answers: T[], key: string) => answers.filter(one => one.key !== key)

function learn(taken: TakenAnswer[], place: string, responses: QuestResponse[]): TakenAnswer[] {
  const takesPlaceOf = (response: QuestResponse) => (one: TakenAnswer) =>
    one.place === place &&
    sameId(one.response.questID, response.questID) &&
    sameId(one.response.userID, response.userID)
  const learned = responses.map((response): TakenAnswer => {
    const old = taken.find(takesPlaceOf(response))
    if (!old || old.response.createTime !== response.createTime) return { place, response }
    return { place, response, replaced: [...(old.replaced ?? []), old.response.formerResponse] }
  })
  const others = taken.filter(one => !responses.some(response => takesPlaceOf(response)(one)))
  return [...others, ...learned].slice(-mostTaken)
}

/**
 * The server has it, and told which answers it has now. Where the list was changed meanwhile the item has another number
 * there; this device still knows it by the one that it has sent.
 */
export function take(log: AnswerLog, { key, place, request }: WaitingAnswer, told: QuestResponse[]): AnswerLog {
  const [first, ...others] = told
  const isRenamed = first && !others.length && !sameId(first.questID, request.questID)
  const changes = isRenamed ? [first, { ...first, questID: request.questID }] : told
  const hear = (answers: WaitingAnswer[]) =>
    changes.reduce(
      // The note stays the one that she saw when she answered: a colleague's came in since.
      (all, response) =>
        replaces(all, place, response.questID, seen => formerOf({ ...response, comment: seen?.comment })),
      answers,
    )
  return {
    ...log,
    waiting: hear(without(log.waiting, key)),
    held: hear(log.held),
    taken: learn(log.taken, place, changes),
  }
}

/** The server doesn't want it; `existing` is the answer that it holds instead. */
export function refuse(
  log: AnswerLog,
  answer: WaitingAnswer,
  reasons: string[],
  existing: QuestResponse[] = [],
): AnswerLog {
  const { place, request } = answer
  const goBack = (answers: WaitingAnswer[]) => replaces(answers, place, request.questID, () => request.formerResponse)
  const waiting = goBack(without(log.waiting, answer.key))
  // A later answer to the same item is on its way: it will have its own say.
  const isOutdated = waiting.some(one => isSameItem(one, answer))
  const others = log.refused.filter(one => !isSameItem(one, answer))
  return {
    ...log,
    waiting,
    held: goBack(log.held),
    refused: isOutdated ? others : [...others, { ...answer, reasons }],
    taken: learn(log.taken, place, existing),
  }
}

/** Photos take minutes on one bar, or don't get through at all, where all else does. */
export const hasFiles = ({ files }: WaitingAnswer) => Boolean(files?.length)

/** It keeps its place in the line, and those behind it wait as well: without a connection all, else its checklist's. */
export const postpone = (log: AnswerLog, answer: WaitingAnswer, now: number, isFault: boolean): AnswerLog => ({
  ...log,
  waiting: log.waiting.map(one => ({
    ...one,
    ...(((!isFault && !hasFiles(answer)) || one.place === answer.place) && { responseTime: one.responseTime ?? now }),
    ...(isFault && one.key === answer.key && { faults: (one.faults ?? 0) + 1, firstFault: one.firstFault ?? now }),
  })),
})

/** The next attempt goes on from there. */
export const noteUpload = (log: AnswerLog, { key }: WaitingAnswer, upload: Upload): AnswerLog => ({
  ...log,
  waiting: log.waiting.map(one => (one.key === key ? { ...one, ...upload } : one)),
})

export const forget = (log: AnswerLog, { key }: WaitingAnswer): AnswerLog => ({
  ...log,
  refused: without(log.refused, key),
})

/** What she types next takes the place of what was odd. */
export const settle = (log: AnswerLog, former?: Doubt, next?: Doubt): AnswerLog => ({
  ...log,
  doubts: [
    ...log.doubts.filter(one => one.place !== former?.place || !sameId(one.questID, former.questID)),
    ...(next ? [next] : []),
  ],
})

/** The answer as the server would tell of it. */
export const responseOf = ({ request }: WaitingAnswer): QuestResponse => ({ ...request, item: undefined })

/** What an answer tells of the one that it replaces. */
export function formerOf(answer: Partial<QuestResponse>): Former {
  const { userID, activeUserID, state, response, comment, createTime } = answer
  return createTime ? { userID, activeUserID, state, response, comment, createTime } : null
}
