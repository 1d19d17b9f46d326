import { ajax } from '@/core/requests/ajax.ts'
import { answerOf } from '@/core/requests/refusal.ts'
import { waitingFiles, type WaitingFiles } from '@/core/waiting/waitingChanges.ts'
import { lang } from '@/i18n/lang.ts'
import type { TicketAnswer, UploadAnswer, UploadTicket } from '@api/entries/attachments.ts'
import { isTooLarge, tooLargeText, type Fields } from './uploadQueue.ts'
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

/**
 * Brings files to the server, where a change takes them over by their ticket. `note` hears of each that has arrived, so
 * that none goes up again when the answer gets lost.
 */
export async function sendKept(
  path: string,
  subject: Fields,
  files: File[],
  { ticket, uploaded = 0, shown }: Upload,
  note: (upload: Upload) => void,
  key?: string,
  timeout?: Promise<void>,
): Promise<UploadTicket> {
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
        const answer = await ajax(`${path}/add`, { quiet: true, timeout }).post<UploadAnswer>(form)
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

/**
 * The same for those that a waiting change takes along. Where one of them can't go, its author is told, and the others go
 * when she sends it again.
 */
export async function sendWaiting(
  waiting: WaitingFiles,
  note: (waiting: WaitingFiles) => void,
  key: string,
  givenUp?: Promise<void>,
) {
  const { path, subject, kept } = waiting
  const found = await Promise.all(kept.map(waitingFiles.read))
  const files = found.filter(file => file !== undefined)
  if (files.length < kept.length) {
    note({ ...waiting, kept: kept.filter((_, at) => found[at]), uploaded: 0 })
    throw lang.t('A photo is no longer on this device. Please take it again.', 'checklist')
  }
  let now = waiting
  try {
    const noteUpload = (upload: Upload) => note((now = { ...waiting, ...upload }))
    return await sendKept(path, subject, files, waiting, noteUpload, key, givenUp)
  } catch (failure) {
    if (!isTooLarge(failure)) throw failure
    const { uploaded = 0 } = now
    note({ ...now, kept: kept.toSpliced(uploaded, 1) })
    const { maxFileSize } = answerOf<TicketAnswer>(failure)
    throw lang.labelled(kept[uploaded]!.name, tooLargeText(maxFileSize))
  }
}
