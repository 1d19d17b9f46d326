import { ajax } from '@/core/requests/ajax.ts'
import { answerOf } from '@/core/requests/refusal.ts'
import { waitingFiles, type WaitingFiles } from '@/core/waiting/waitingChanges.ts'
import { lang } from '@/i18n/lang.ts'
import type { TicketAnswer, UploadAnswer, UploadTicket } from '@api/entries/attachments.ts'
import { isTooLarge, tooLargeText, type Fields } from './uploadQueue.ts'
import type { UploadApi } from './uploads.ts'
import { uploadTicket } from './uploadTicket.ts'
import { normalizePhoto } from './upright.ts'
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
  note(upload: Upload): void
  /** Idempotency key, so that two tabs don't upload the same files twice. */
  key?: string
  /** Resolves when the change is discarded. */
  givenUp?: Promise<void>
}

/** Uploads files and returns their ticket, with which a change attaches them. */
export async function sendKept(files: File[], to: Destination, { note, key, givenUp }: Sender): Promise<UploadTicket> {
  const { path, subject, ticket } = to
  let { uploaded = 0, shown } = to
  const session = uploadTicket(path, subject, { first: ticket, key, onTicket: () => (uploaded = 0) })
  do {
    while (uploaded < files.length) {
      await session.use(async ticket => {
        const file = files[uploaded]!
        const frame = await videoFrame(file)
        const form = new FormData()
        form.append('ticket', ticket)
        if (frame) form.append('frame', frame)
        form.append('file', await normalizePhoto(file))
        const answer = await ajax(`${path}/add`, { quiet: true, timeout: givenUp }).post<UploadAnswer>(form)
        if (shown) shown = [...shown, answer.files[0]!.index]
        note({ ticket, uploaded: ++uploaded, ...(shown && { shown }) })
      })
    }
    // Removes files that the user had cancelled. On a bad connection, they may have arrived only now.
    if (shown) await session.use(ticket => ajax(`${path}/remove`, { quiet: true }).post({ ticket, shown }))
    // If the old ticket had expired, the new one is still empty. So upload everything again.
  } while (uploaded < files.length)
  return session.get()
}

/**
 * Prepares the files of a form that is sent without a connection, such as a comment with a photo. Stores those that
 * aren't uploaded yet on the device, and keeps the ticket of the others. Later, the files are uploaded before the
 * comment is sent.
 */
export async function queueFiles(form: UploadApi, files: File[]): Promise<WaitingFiles> {
  // Not `removeDeleted()`, which would also remove files of this change that have arrived without a response.
  await form.removeMultiple(form.deleted.map(({ ID }) => ID))
  const { path, subject, ticket, uploaded } = form
  const kept = await Promise.all(files.map(waitingFiles.put))
  return { path, subject, kept, ...(ticket && { ticket, shown: uploaded.map(({ index }) => index) }) }
}

/**
 * Uploads the files of a queued change. If one of them can't be sent, throws an error for the author, and leaves it out
 * on retry.
 */
export async function sendWaiting(
  waiting: WaitingFiles,
  note: (waiting: WaitingFiles) => void,
  key: string,
  givenUp?: Promise<void>,
) {
  const { kept } = waiting
  const found = await Promise.all(kept.map(waitingFiles.read))
  const files = found.filter(file => file !== undefined)
  if (files.length < kept.length) {
    note({ ...waiting, kept: kept.filter((_, at) => found[at]), uploaded: 0 })
    throw lang.t('A photo is no longer on this device. Please take it again.', 'checklist')
  }
  let now = waiting
  const noteUpload = (upload: Upload) => note((now = { ...waiting, ...upload }))
  try {
    return await sendKept(files, waiting, { note: noteUpload, key, givenUp })
  } catch (failure) {
    if (!isTooLarge(failure)) throw failure
    const { uploaded = 0 } = now
    note({ ...now, kept: kept.toSpliced(uploaded, 1) })
    const { maxFileSize } = answerOf<TicketAnswer>(failure)
    throw lang.labelled(kept[uploaded]!.name, tooLargeText(maxFileSize))
  }
}
