import { ajax } from '@/core/requests/ajax.ts'
import { FailedReply } from '@/core/requests/reply.ts'
import { answerOf, failureText, isPassing, reasonsOf } from '@/core/requests/refusal.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import { sendKept } from '@/entries/uploads/sendKept.ts'
import type { UploadTicket } from '@api/entries/attachments.ts'
import type { QuestRespondAnswer, QuestResponse } from '@api/tasks/checklists.ts'
import type { Upload, WaitingAnswer } from './answerLog.ts'
import { keptFiles, type KeptFile } from './keptFiles.ts'

/** What became of an attempt to send an answer. */
export type Outcome =
  | { kind: 'taken'; answer: QuestRespondAnswer }
  /** With the files that are still there, where some are gone. */
  | { kind: 'refused'; reasons: string[]; existing: QuestResponse[]; files?: KeptFile[] }
  /** Nobody who could judge it has seen it. */
  | { kind: 'offline' }
  /** The server fell over it. */
  | { kind: 'fault' }

type Faults = Pick<WaitingAnswer, 'faults' | 'firstFault'>
/** Then it is the answer's fault, and its author has to know. */
const mostFaults = 5
/** So long, in seconds, a server may take to recover, however often it is asked meanwhile. */
const trouble = 60
const isLast = ({ faults = 0, firstFault = 0 }: Faults) =>
  faults + 1 >= mostFaults && toSeconds(new Date()) - firstFault >= trouble

/**
 * Only the hotel's server can refuse an answer, and it does so in its own words. A proxy that finds no server says nothing
 * about it.
 */
export function outcomeOf(failure: FailedReply, faults: Faults = {}): Outcome {
  const { status } = failure
  const { success, error = 'Unkown error', errors } = answerOf<QuestRespondAnswer>(failure)
  if (success !== false || isPassing(failure)) return { kind: 'offline' }
  if (status >= 500 && !isLast(faults)) return { kind: 'fault' }
  // Of an entry that is gone there is one text instead of a list.
  const existing = Array.isArray(errors) ? errors.flatMap(({ data }) => data?.existingResponse ?? []) : []
  const reasons = reasonsOf(failure).map(({ key }) => key)
  return { kind: 'refused', reasons: reasons.length ? reasons : [error], existing }
}

async function sendFiles(waiting: WaitingAnswer, note: (upload: Upload) => void): Promise<UploadTicket | Outcome> {
  const { request, files = [], pool } = waiting
  const read = await Promise.all(files.map(keptFiles.read))
  const found = read.filter(file => file !== undefined)
  if (found.length < files.length) {
    const reasons = ['A photo is no longer on this device. Please take it again.']
    return { kind: 'refused', reasons, existing: [], files: files.filter((_, at) => read[at]) }
  }

  const { questID, item, checklistID, userID } = request
  const subject = { questID, item, checklistID, userID, poolId: null, instanceID: null, ...pool }
  const { ticket, uploaded } = waiting
  return sendKept(found, { path: 'checklist/attachement', subject, ticket, uploaded }, { note })
}

export async function sendAnswer(waiting: WaitingAnswer, note: (upload: Upload) => void): Promise<Outcome> {
  const { apiBase, request, responseTime, files } = waiting
  try {
    const ticket = files?.length ? await sendFiles(waiting, note) : waiting.ticket
    if (typeof ticket === 'object') return ticket
    const body = { ...request, ...(responseTime && { responseTime }), ...(ticket && { ticket }) }
    const answer = await ajax(`${apiBase}/respond`, { quiet: true }).post<QuestRespondAnswer>(body)
    return { kind: 'taken', answer }
  } catch (failure) {
    if (failure instanceof FailedReply) {
      const isForgotten = failure.status === 410 && files?.length && waiting.ticket
      return isForgotten
        ? sendAnswer({ ...waiting, ticket: undefined, uploaded: 0 }, note)
        : outcomeOf(failure, waiting)
    }
    // Whatever is wrong with this answer, those behind it don't wait for it for ever.
    console.error(failure)
    return isLast(waiting) ? { kind: 'refused', reasons: [failureText(failure)], existing: [] } : { kind: 'fault' }
  }
}
