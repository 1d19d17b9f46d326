import { ajax } from '@/core/requests/ajax.ts'
import { answerOf } from '@/core/requests/refusal.ts'
import { waitingFiles, type WaitingFiles } from '@/core/waiting/waitingChanges.ts'
import { lang } from '@/i18n/lang.ts'
import type { TicketAnswer, UploadAnswer, UploadTicket } from '@api/entries/attachments.ts'
import { isTooLarge, tooLargeText, type Fields } from './uploadQueue.ts'
import type { UploadApi } from './uploads.ts'
import { uploadTicket } from './uploadTicket.ts'
import { upright } from './upright.ts'
import { videoFrame } from './videoFrame.ts'

/** How far files that wait on the device have got. */
export interface Upload {
  ticket?: UploadTicket
  /** How many of them the server has under it. */
  uploaded?: number
  /** What is meant to be under it, by the server's numbers, where their form had some there already. */
  shown?: number[]
}

/** Where they go. */
interface Destination extends Upload {
  path: string
  subject: Fields
}

interface Sender {
  /** Hears of each that has arrived, so that none goes up again when the answer gets lost. */
  note(upload: Upload): void
  /** Two tabs that send the same files under it bring them once. */
  key?: string
  /** Resolves when nobody wants them any more. */
  givenUp?: Promise<void>
}

/** Brings files to the server, where a change takes them over by their ticket. */
export async function sendKept(files: File[], to: Destination, { note, key, givenUp }: Sender): Promise<UploadTicket> {
  const { path, subject, ticket } = to
  let { uploaded = 0, shown } = to
  const session = uploadTicket(path, subject, { first: ticket, key, begin: () => (uploaded = 0) })
  do {
    while (uploaded < files.length) {
      await session.use(async ticket => {
        const file = files[uploaded]!
        const frame = await videoFrame(file)
        const form = new FormData()
        form.append('ticket', ticket)
        if (frame) form.append('frame', frame)
        form.append('file', await upright(file))
        const answer = await ajax(`${path}/add`, { quiet: true, timeout: givenUp }).post<UploadAnswer>(form)
        if (shown) shown = [...shown, answer.files[0]!.index]
        note({ ticket, uploaded: ++uploaded, ...(shown && { shown }) })
      })
    }
    // What she has given up there may have arrived all the same, on a bad line only now.
    if (shown) await session.use(ticket => ajax(`${path}/remove`, { quiet: true }).post({ ticket, shown }))
    // That may have needed a new ticket, which has none of them.
  } while (uploaded < files.length)
  return session.get()
}

/** What a change takes along of a form: these files, which aren't on the server yet, and the ticket of those that are. */
export async function takeAlong(form: UploadApi, files: File[]): Promise<WaitingFiles> {
  // Not `removeDeleted`: what the server may have of these files is meant to be there.
  await form.removeMultiple(form.deleted.map(({ ID }) => ID))
  const { path, subject, ticket, uploaded } = form
  const kept = await Promise.all(files.map(waitingFiles.put))
  return { path, subject, kept, ...(ticket && { ticket, shown: uploaded.map(({ index }) => index) }) }
}

/**
 * Brings there what a waiting change has taken along. Where one of them can't go, its author is told, and the others go when
 * she sends it again.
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
