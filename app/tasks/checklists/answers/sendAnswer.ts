import { ajax } from '@/core/requests/ajax.ts'
import { RequestError } from '@/core/requests/request.ts'
import { errorBody, errorText, isTemporary, errorReasons } from '@/core/requests/errors.ts'
import { toSeconds } from '@/core/time/dateTexts.ts'
import { uploadFiles } from '@/entries/uploads/uploadQueuedFiles.ts'
import type { UploadTicket } from '@api/entries/attachments.ts'
import type { QuestRespondAnswer, QuestResponse } from '@api/tasks/checklists.ts'
import type { AnswerUpload, PendingAnswer } from './localAnswers.ts'
import { answerFiles, type KeptFile } from './answerFiles.ts'

/** Outcome of an attempt to send an answer. */
export type Outcome =
  | { kind: 'taken'; answer: QuestRespondAnswer }
  /** The server has rejected the answer. `files` contains the remaining files if some are missing. */
  | { kind: 'refused'; reasons: string[]; existing: QuestResponse[]; files?: KeptFile[] }
  /**
   * Not processed: there is no connection, or the server refuses all requests at the moment, for example because the
   * session has ended or the disk is full. It is sent again.
   */
  | { kind: 'offline' }
  /** The server failed with an internal error. */
  | { kind: 'fault' }

type Faults = Pick<PendingAnswer, 'faults' | 'firstFault'>
/** Number of internal server errors after which an answer counts as rejected, so that the user is notified. */
const maxErrors = 5
/**
 * Minimum time since the first server error before an answer counts as rejected, in seconds. It lets the server
 * recover.
 */
const recoverySeconds = 60
const isFinalError = ({ faults = 0, firstFault = 0 }: Faults) =>
  faults + 1 >= maxErrors && toSeconds(new Date()) - firstFault >= recoverySeconds

/**
 * Returns how sending an answer has failed. Only the hotel's server can reject an answer, in its own format. Errors of
 * a proxy count as offline.
 */
export function outcomeOf(failure: RequestError, faults: Faults = {}): Outcome {
  const { status } = failure
  const { success, error = 'Unkown error', errors } = errorBody<QuestRespondAnswer>(failure)
  if (success !== false || isTemporary(failure)) return { kind: 'offline' }
  if (status >= 500 && !isFinalError(faults)) return { kind: 'fault' }
  // If the entry was deleted, `errors` is a text instead of a list.
  const existing = Array.isArray(errors) ? errors.flatMap(({ data }) => data?.existingResponse ?? []) : []
  const reasons = errorReasons(failure).map(({ key }) => key)
  return { kind: 'refused', reasons: reasons.length ? reasons : [error], existing }
}

/** Uploads the files of an answer. Returns the ticket with which the answer refers to them, or why it can't be sent. */
async function sendFiles(
  waiting: PendingAnswer,
  storeUpload: (upload: AnswerUpload) => void,
): Promise<UploadTicket | Outcome> {
  const { request, files = [], pool } = waiting
  const loadedFiles = await Promise.all(files.map(answerFiles.read))
  const available = loadedFiles.filter(file => file !== undefined)
  if (available.length < files.length) {
    const reasons = ['A photo is no longer on this device. Please take it again.']
    const remainingFiles = files.filter((_, index) => loadedFiles[index])
    return { kind: 'refused', reasons, existing: [], files: remainingFiles }
  }

  const { questID, item, checklistID, userID } = request
  const subject = { questID, item, checklistID, userID, poolId: null, instanceID: null, ...pool }
  const { ticket, uploaded } = waiting
  return uploadFiles(
    available,
    { path: 'checklist/attachement', subject, ticket, uploaded },
    { onProgress: storeUpload },
  )
}

/** Sends an answer after its files. `storeUpload` stores their progress, so that the next attempt can resume it. */
export async function sendAnswer(
  waiting: PendingAnswer,
  storeUpload: (upload: AnswerUpload) => void,
): Promise<Outcome> {
  const { apiBase, request, responseTime, files } = waiting
  try {
    const ticket = files?.length ? await sendFiles(waiting, storeUpload) : waiting.ticket
    // `sendFiles()` returns an outcome instead of a ticket if files are missing.
    if (typeof ticket === 'object') return ticket
    const body = { ...request, responseTime: responseTime || undefined, ticket: ticket || undefined }
    const answer = await ajax(`${apiBase}/respond`, { quiet: true }).post<QuestRespondAnswer>(body)
    return { kind: 'taken', answer }
  } catch (failure) {
    if (!(failure instanceof RequestError)) {
      // An error in the app itself: don't let this answer block the next ones forever.
      console.error(failure)
      if (!isFinalError(waiting)) return { kind: 'fault' }
      return { kind: 'refused', reasons: [errorText(failure)], existing: [] }
    }
    // The server has deleted the uploaded files meanwhile: upload them again.
    const isUploadExpired = failure.status === 410 && files?.length && waiting.ticket
    if (isUploadExpired) return sendAnswer({ ...waiting, ticket: undefined, uploaded: 0 }, storeUpload)
    return outcomeOf(failure, waiting)
  }
}
