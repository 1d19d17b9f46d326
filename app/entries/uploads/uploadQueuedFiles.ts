import { ajax } from '@/core/requests/ajax.ts'
import { errorBody } from '@/core/requests/errors.ts'
import { pendingFiles, type PendingFiles } from '@/core/offline/pendingChanges.ts'
import { lang } from '@/i18n/lang.ts'
import type { TicketAnswer, UploadAnswer, UploadTicket } from '@api/entries/attachments.ts'
import { isTooLarge, tooLargeText, type Fields } from './uploadQueue.ts'
import type { UploadApi } from './uploads.ts'
import { uploadTicket } from './uploadTicket.ts'
import { normalizePhoto } from './normalizePhoto.ts'
import { videoFrame } from './videoFrame.ts'

/** Progress of uploading queued files. */
export interface Upload {
  ticket?: UploadTicket
  /** Number of files that are already uploaded with this ticket. */
  uploaded?: number
  /**
   * Indexes on the server of all files that the form shows. Anything else under the ticket was cancelled, and is
   * removed at the end. Undefined if the form had no ticket.
   */
  shown?: number[]
}

interface Destination extends Upload {
  path: string
  subject: Fields
}

interface Sender {
  /** Called after each upload, so that it isn't repeated if a later response gets lost. */
  onProgress(upload: Upload): void
  /** Idempotency key, so that two tabs don't upload the same files twice. */
  key?: string
  /** Resolves when the change is discarded. */
  whenCancelled?: Promise<void>
}

/** Uploads files and returns their ticket. A request with this ticket attaches them to its entry. */
export async function uploadFiles(
  files: File[],
  to: Destination,
  { onProgress, key, whenCancelled }: Sender,
): Promise<UploadTicket> {
  const { path, subject, ticket: earlierTicket } = to
  let { uploaded: uploadedCount = 0, shown } = to
  function startAgain() {
    uploadedCount = 0
  }
  const session = uploadTicket(path, subject, { first: earlierTicket, key, onTicket: startAgain })

  async function uploadNext(ticket: UploadTicket) {
    const form = await toFormData(files[uploadedCount]!, ticket)
    const answer = await ajax(`${path}/add`, { quiet: true, abortWhen: whenCancelled }).post<UploadAnswer>(form)
    if (shown) shown = [...shown, answer.files[0]!.index]
    uploadedCount++
    onProgress(shown ? { ticket, uploaded: uploadedCount, shown } : { ticket, uploaded: uploadedCount })
  }

  do {
    while (uploadedCount < files.length) await session.use(uploadNext)
    // Remove files that the user has cancelled. On a bad connection, they may have arrived only now.
    if (shown) await session.use(ticket => ajax(`${path}/remove`, { quiet: true }).post({ ticket, shown }))
    // If the old ticket had expired, the new one is still empty. So upload everything again.
  } while (uploadedCount < files.length)
  return session.get()
}

async function toFormData(file: File, ticket: UploadTicket): Promise<FormData> {
  const frame = await videoFrame(file)
  const form = new FormData()
  form.append('ticket', ticket)
  if (frame) form.append('frame', frame)
  form.append('file', await normalizePhoto(file))
  return form
}

/**
 * Prepares the files of a form that is sent without a connection, such as a comment with a photo. Stores those that
 * aren't uploaded yet on the device, and keeps the ticket of the others. Later, the files are uploaded before the
 * comment is sent.
 */
export async function queueFiles(form: UploadApi, files: File[]): Promise<PendingFiles> {
  // Not `removeDeleted()`, which would also remove files of this change that have arrived without a response.
  await form.finishChanges()
  const { path, subject, ticket, uploaded } = form
  const kept = await Promise.all(files.map(pendingFiles.put))
  if (!ticket) return { path, subject, kept }
  return { path, subject, kept, ticket, shown: uploaded.map(({ index }) => index) }
}

/**
 * Uploads the files of a queued change. `store` persists their progress. If one of them can't be sent, throws an error
 * for the author, and leaves it out on retry.
 */
export async function uploadQueuedFiles(
  queued: PendingFiles,
  store: (progress: PendingFiles) => void,
  key: string,
  whenCancelled?: Promise<void>,
) {
  const { kept } = queued
  const storedFiles = await Promise.all(kept.map(pendingFiles.read))
  const files = storedFiles.filter(file => file !== undefined)
  const isAnyLost = files.length < kept.length
  if (isAnyLost) {
    store({ ...queued, kept: kept.filter((_, index) => storedFiles[index]), uploaded: 0 })
    throw lang.t('A photo is no longer on this device. Please take it again.', 'checklist')
  }

  let progress = queued
  function onProgress(upload: Upload) {
    progress = { ...queued, ...upload }
    store(progress)
  }
  try {
    return await uploadFiles(files, queued, { onProgress, key, whenCancelled })
  } catch (failure) {
    if (!isTooLarge(failure)) throw failure
    // Leave out the file that was just being uploaded.
    const { uploaded: failedIndex = 0 } = progress
    store({ ...progress, kept: kept.toSpliced(failedIndex, 1) })
    const { maxFileSize } = errorBody<TicketAnswer>(failure)
    throw lang.labelled(kept[failedIndex]!.name, tooLargeText(maxFileSize))
  }
}
