import { ajax } from '@/core/requests/ajax.ts'
import { sameId } from '@/core/text.ts'
import type {
  AttachmentRecord,
  CropAnswer,
  PicturePercentages,
  TicketAnswer,
  UploadAnswer,
  UploadTicket,
} from '@api/entries/attachments.ts'
import type { Answer, Id } from '@api/common.ts'
import { askAboutMissing, tellForgotten, type MissingWords } from './missingFiles.ts'
import { pictureNames } from './pictureNames.ts'
import { shownFiles } from './shownFiles.ts'
import { uploadQueue, type Fields, type Transfer } from './uploadQueue.ts'
import { refuseTooLarge, uploadTicket } from './uploadTicket.ts'
import { upright } from './upright.ts'
import { videoFrame } from './videoFrame.ts'

export interface UploadOptions {
  /** A session that is open already. */
  ticket?: UploadTicket | null
  /** What the entry has; it is shown, and can be taken off. */
  uploaded?: AttachmentRecord[]
  /** Only the newest stay. */
  maxFiles?: number
}

/** Files have a progress of their own. */
const byHer = { quiet: true, isHers: true }

interface ReferenceOptions {
  hidden?: boolean
  replaced?: AttachmentRecord
  /** An entry that gets it at once, without a save. */
  directlyAddTo?: Fields | null
}

/**
 * The files of one form. They are collected on the server under a ticket; the save of the form sends the ticket, and
 * the server then gives the entry what was added here, and takes off what was removed.
 */
export function getApi(path: string, subject: Fields = {}, options: UploadOptions = {}) {
  const { maxFiles = Infinity } = options
  const shown = shownFiles(options.uploaded)
  const ticket = uploadTicket(path, subject, { first: options.ticket, begin, isHers: true })
  const queue = uploadQueue({
    send,
    arrived: record => shown.add([record]),
    takeBack: record => change('remove', { index: record.index }),
  })
  const named = pictureNames()

  /** With an old ticket the server has forgotten what was added and taken off here. */
  async function begin({ ticket, files }: TicketAnswer, isReplaced: boolean) {
    /** They were deleted with their entry. */
    const areGone = Boolean(subject.poolId) && !files
    if (!isReplaced && !areGone) return
    const known = files ?? []
    const forgotten = shown.all.filter(file => !known.includes(shown.indexOf(file)))
    shown.takeOff(forgotten)
    const indexes = known.filter(shown.isTakenOff)
    if (indexes.length) await ajax(`${path}/remove`, { quiet: true }).post<Answer>({ ...subject, ticket, indexes })
    tellForgotten(forgotten, isReplaced)
  }

  const change = <A extends Answer>(action: string, fields: Fields): Promise<A> =>
    ticket.use(ticket => ajax(`${path}/${action}`, byHer).post<A>({ ...subject, ...fields, ticket }))

  async function send({ parameters, progress, timeout, ...transfer }: Transfer): Promise<AttachmentRecord> {
    const file = await upright(transfer.file)
    const frame = await videoFrame(file)
    return ticket.use(async ticket => {
      refuseTooLarge(file)
      const form = new FormData()
      for (const [name, value] of Object.entries({ ...subject, ...parameters, frame, ticket })) {
        if (value != null) form.append(name, String(value))
      }
      // Last, so that the server knows what the file is for before it arrives.
      form.append('file', file, file.name)
      const { files } = await ajax(`${path}/add`, { ...byHer, progress, timeout }).post<UploadAnswer>(form)
      const record = files[0]!
      const former = shown.all.flatMap(({ ID }) => (sameId(ID, record.ID) ? [] : ID))
      // The server takes the latest, and one that is chosen again would keep its place before the others.
      if (former.length >= maxFiles) await removeMultiple(former.slice(0, former.length + 1 - maxFiles))
      return record
    })
  }

  async function removeMultiple(ids: Id[]) {
    const gone = shown.all.filter(record => ids.some(id => sameId(id, record.ID)))
    if (!gone.length) return
    await change('remove', { indexes: gone.map(shown.indexOf) })
    shown.takeOff(gone)
  }

  return {
    path,
    subject,
    getTicket: ticket.get,
    /** What the form's save sends; none while nothing has changed. */
    get ticket() {
      return ticket.current
    },
    /** Something was changed, or is just being changed. */
    isTouched: () => ticket.isAsked() || queue.uploading.length > 0,
    /** What the entry will have. */
    get uploaded() {
      return shown.all
    },
    /** Files on their way, in their order. */
    get uploading() {
      return queue.uploading
    },
    files: queue.files,
    settled: queue.settled,
    heldUp: queue.heldUp,
    doUpload: queue.doUpload,
    retry: queue.retry,
    retryLost: queue.retryLost,
    cancelUpload: queue.cancelUpload,
    /** Picked, dropped or pasted files. */
    uploadAll: (files: File[], isPasted = false) =>
      Promise.all(files.map(file => queue.doUpload(named(file, isPasted)))),

    async remove(record: AttachmentRecord) {
      await change('remove', { index: shown.indexOf(record) })
      shown.takeOff([record])
    },
    removeMultiple,
    /** Somebody else has saved the entry: it has these files now, in place of those `before`. */
    catchUp(poolId: Id, files: AttachmentRecord[], before: AttachmentRecord[]) {
      // The next ticket begins with them.
      subject.poolId = poolId
      shown.catchUp(files, before)
    },
    follow: shown.follow,
    /** Stood in the text and were deleted there. They go with the save, since until then "undo" brings them back. */
    get deleted() {
      return shown.deleted
    },
    /** To be called before the save, which gives the entry all that the server has: also what somebody has given up. */
    async removeDeleted() {
      await removeMultiple(shown.deleted.map(({ ID }) => ID))
      if (ticket.current) await queue.clear(() => change('remove', { shown: shown.all.map(shown.indexOf) }))
    },
    /** Nobody will save what was added here. Until the server hears so, it counts as unsaved. */
    async discard() {
      const { current } = ticket
      if (current)
        await ajax(`${path}/remove`, { quiet: true }).post<Answer>({ ...subject, ticket: current, shown: [] })
    },
    /** Attaches an entry or a file that exists, in place of `replaced` when that is given. */
    async addReference(
      item: unknown,
      role: string,
      { hidden = false, replaced, directlyAddTo = null }: ReferenceOptions = {},
    ): Promise<AttachmentRecord | undefined> {
      const place = replaced && { replaceIndex: shown.indexOf(replaced) }
      const answer = await change<UploadAnswer>('addRef', { item, hidden, role, directlyAddTo, ...place })
      if (replaced) shown.takeOff([replaced])
      shown.add(answer.files)
      return answer.files?.[0]
    },
    /** Copies of another entry's files, or of `some` of them. What is here, or on its way, stays. */
    async addCopies(poolId: Id, some?: AttachmentRecord[]): Promise<AttachmentRecord[]> {
      const { files = [] } = await change<UploadAnswer>('addCopies', {
        poolId,
        indexes: some?.map(({ index }) => index),
      })
      shown.add(files)
      return files
    },
    async cropImage(record: AttachmentRecord, newPicturePercentages: PicturePercentages) {
      const answer = await change<CropAnswer>('cropImage', { index: shown.indexOf(record), newPicturePercentages })
      shown.exchange(record, answer.new)
    },
    async addExternalLink(link: string): Promise<AttachmentRecord[]> {
      const { files = [] } = await change<UploadAnswer>('addExternalLink', { link })
      shown.add(files)
      return files
    },

    uploadIsReady: () => !queue.uploading.length,
    notReadyAlert: (submit?: () => unknown, words?: Partial<MissingWords>) =>
      askAboutMissing(queue.uploading, { retry: queue.retry, submit }, words),
  }
}

export type UploadApi = ReturnType<typeof getApi>

export const uploads = { getApi }
