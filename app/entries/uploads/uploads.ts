import { ajax } from '@/core/requests/ajax.ts'
import { includesId, sameId } from '@/core/text.ts'
import type {
  AttachmentRecord,
  CropAnswer,
  PicturePercentages,
  TicketAnswer,
  UploadAnswer,
  UploadTicket,
} from '@api/entries/attachments.ts'
import type { Answer, Id } from '@api/common.ts'
import { askAboutMissing, showDeletedFiles, type MissingFilesTexts } from './missingFiles.ts'
import { pictureNames } from './pictureNames.ts'
import { shownFiles } from './shownFiles.ts'
import { uploadQueue, type Fields, type Transfer } from './uploadQueue.ts'
import { requireAllowedSize, uploadTicket } from './uploadTicket.ts'
import { normalizePhoto } from './normalizePhoto.ts'
import { videoFrame } from './videoFrame.ts'

export interface UploadOptions {
  /** Ticket of an existing upload session, to continue it. */
  ticket?: UploadTicket | null
  /** The entry's current files. */
  uploaded?: AttachmentRecord[]
  /** Maximum number of files. New ones replace the oldest. */
  maxFiles?: number
}

function toFormData(fields: Fields, file: File): FormData {
  const form = new FormData()
  for (const [name, value] of Object.entries(fields)) {
    if (value != null) form.append(name, String(value))
  }
  // The file comes last, so that the server knows its purpose before receiving it.
  form.append('file', file, file.name)
  return form
}

/** Options for requests that the user triggers. They are `quiet`, since each file shows its own progress. */
const userInitiated = { quiet: true, isUserInitiated: true }

interface ReferenceOptions {
  hidden?: boolean
  replaced?: AttachmentRecord
  /** Adds the reference to this entry immediately, without saving the form. */
  directlyAddTo?: Fields | null
}

/**
 * The upload session of one form. Changes to its files are sent at once, but the server only collects them under a
 * ticket. When the form is saved, it sends the ticket, and the server applies the changes to the entry. Until then,
 * nobody else sees them.
 *
 * - The first change requests the ticket. So it is null as long as nothing has changed.
 * - The session starts with the files of the entry, which `subject.poolId` identifies.
 * - The server adds and removes single files. So the entry keeps what other users have changed meanwhile.
 * - A ticket expires after 30 days without a change. The next change gets a new one, but the files that were added with
 *   the old one are lost, and the user is told which (see `onTicket()`).
 */
export function getApi(path: string, subject: Fields = {}, options: UploadOptions = {}) {
  const { maxFiles = Infinity } = options
  const shown = shownFiles(options.uploaded)
  const ticket = uploadTicket(path, subject, { first: options.ticket, onTicket, isUserInitiated: true })
  const queue = uploadQueue({
    send,
    arrived: record => shown.add([record]),
    removeFromServer: record => change('remove', { index: record.index }, () => {}),
  })
  const named = pictureNames()
  /** Changes to the files that the server hasn't confirmed yet. */
  const pendingChanges = new Set<Promise<unknown>>()

  /**
   * Called for each new ticket. If it replaces an expired one, the server has lost the changes: this removes the lost
   * files from the form, and repeats the removals.
   */
  async function onTicket({ ticket, files }: TicketAnswer, isReplaced: boolean) {
    const wasEntryDeleted = Boolean(subject.poolId) && !files
    if (!isReplaced && !wasEntryDeleted) return
    // The indexes of the files that the server has.
    const knownIndexes = files ?? []
    const lostFiles = shown.all.filter(file => !knownIndexes.includes(shown.indexOf(file)))
    shown.removeFiles(lostFiles)
    const indexes = knownIndexes.filter(shown.isRemoved)
    if (indexes.length) await ajax(`${path}/remove`, { quiet: true }).post<Answer>({ ...subject, ticket, indexes })
    showDeletedFiles(lostFiles, isReplaced)
  }

  const post = <A extends Answer>(action: string, fields: Fields): Promise<A> =>
    ticket.use(ticket => ajax(`${path}/${action}`, userInitiated).post<A>({ ...subject, ...fields, ticket }))

  /** Sends a change to the server, then applies it to the form. Saving waits for both: see `finishChanges()`. */
  async function change<A extends Answer>(action: string, fields: Fields, apply: (answer: A) => void): Promise<A> {
    const pendingChange = post<A>(action, fields).then(answer => {
      apply(answer)
      return answer
    })
    pendingChanges.add(pendingChange)
    try {
      return await pendingChange
    } finally {
      pendingChanges.delete(pendingChange)
    }
  }

  async function send({ parameters, progress, timeout, ...transfer }: Transfer): Promise<AttachmentRecord> {
    const file = await normalizePhoto(transfer.file)
    const frame = await videoFrame(file)
    return ticket.use(async ticket => {
      requireAllowedSize(file)
      const form = toFormData({ ...subject, ...parameters, frame, ticket }, file)
      const request = ajax(`${path}/add`, { ...userInitiated, progress, abortWhen: timeout })
      const { files } = await request.post<UploadAnswer>(form)
      const uploadedFile = files[0]!
      await removeSurplusFiles(uploadedFile)
      return uploadedFile
    })
  }

  /** Removes the oldest files if there are too many with the new one. */
  async function removeSurplusFiles(newFile: AttachmentRecord) {
    // The server uses the latest file. If the user selects an earlier one again, it isn't the latest, so remove the
    // others.
    const otherFiles = shown.all.filter(({ ID }) => !sameId(ID, newFile.ID))
    const surplusCount = otherFiles.length + 1 - maxFiles
    if (surplusCount > 0) await removeMultiple(otherFiles.slice(0, surplusCount).map(({ ID }) => ID))
  }

  async function removeMultiple(ids: Id[]) {
    const removed = shown.all.filter(record => includesId(ids, record.ID))
    if (!removed.length) return
    await change('remove', { indexes: removed.map(shown.indexOf) }, () => shown.removeFiles(removed))
  }

  /**
   * Waits for changes in progress, and removes the files that were deleted from the text. Throws if one of the changes
   * fails, since the entry would be saved without it.
   */
  async function finishChanges() {
    while (pendingChanges.size) await Promise.all(pendingChanges)
    await removeMultiple(shown.deleted.map(({ ID }) => ID))
  }

  return {
    path,
    subject,
    getTicket: ticket.get,
    /** The upload ticket to send when the form is saved. Null if no file has changed. */
    get ticket() {
      return ticket.current
    },
    /** Whether files were added or removed, or are being uploaded. */
    isTouched: () => ticket.isRequested() || queue.uploading.length > 0,
    /** The files that the entry will have after saving. */
    get uploaded() {
      return shown.all
    },
    /** Unfinished uploads, in their order. */
    get uploading() {
      return queue.uploading
    },
    files: queue.files,
    settled: queue.settled,
    stalledFiles: queue.stalledFiles,
    doUpload: queue.doUpload,
    retry: queue.retry,
    retryLost: queue.retryLost,
    cancelUpload: queue.cancelUpload,
    /** Uploads selected, dropped or pasted files. */
    uploadAll: (files: File[], isPasted = false) =>
      Promise.all(files.map(file => queue.doUpload(named(file, isPasted)))),

    async remove(record: AttachmentRecord) {
      await change('remove', { index: shown.indexOf(record) }, () => shown.removeFiles([record]))
    },
    removeMultiple,
    /** Call this when another user has saved the entry, which now has `files` instead of `before`. */
    rebase(poolId: Id, files: AttachmentRecord[], before: AttachmentRecord[]) {
      // A new ticket starts with these files.
      subject.poolId = poolId
      shown.rebase(files, before)
    },
    setText: shown.setText,
    /**
     * Files that were removed from the text. They are removed from the entry only when saving, since "undo" can restore
     * them.
     */
    get deleted() {
      return shown.deleted
    },
    finishChanges,
    /**
     * Finishes all changes, and removes cancelled uploads. Call this before saving and before reading `ticket`, because
     * the entry gets everything that the server has.
     */
    async removeDeleted() {
      await finishChanges()
      if (ticket.current) await queue.clear(() => post('remove', { shown: shown.all.map(shown.indexOf) }))
    },
    /** Deletes the uploads of a discarded form. Otherwise they count towards the user's quota until they expire. */
    async discard() {
      const { current } = ticket
      if (!current) return
      await ajax(`${path}/remove`, { quiet: true }).post<Answer>({ ...subject, ticket: current, shown: [] })
    },
    /** Attaches an existing entry or file. It takes the place of `replaced`, if given. */
    async addReference(
      item: unknown,
      role: string,
      { hidden = false, replaced, directlyAddTo = null }: ReferenceOptions = {},
    ): Promise<AttachmentRecord | undefined> {
      const replacement = replaced && { replaceIndex: shown.indexOf(replaced) }
      const fields = { item, hidden, role, directlyAddTo, ...replacement }
      const { files } = await change<UploadAnswer>('addRef', fields, answer => {
        if (replaced) shown.removeFiles([replaced])
        shown.add(answer.files)
      })
      return files?.[0]
    },
    /** Copies the files of another entry, or only the `selected` ones. The current files stay. */
    async addCopies(poolId: Id, selected?: AttachmentRecord[]): Promise<AttachmentRecord[]> {
      const fields = { poolId, indexes: selected?.map(({ index }) => index) }
      const { files = [] } = await change<UploadAnswer>('addCopies', fields, answer => shown.add(answer.files))
      return files
    },
    async cropImage(record: AttachmentRecord, newPicturePercentages: PicturePercentages) {
      const fields = { index: shown.indexOf(record), newPicturePercentages }
      await change<CropAnswer>('cropImage', fields, answer => shown.replace(record, answer.new))
    },
    /** Adds the preview of a link. `removeDeleted()` doesn't wait for it, so that an error doesn't prevent saving. */
    async addExternalLink(link: string): Promise<AttachmentRecord[]> {
      const { files = [] } = await post<UploadAnswer>('addExternalLink', { link })
      shown.add(files)
      return files
    },

    uploadIsReady: () => !queue.uploading.length,
    notReadyAlert: (submit?: () => unknown, words?: Partial<MissingFilesTexts>) =>
      askAboutMissing(queue.uploading, { retry: queue.retry, submit }, words),
  }
}

export type UploadApi = ReturnType<typeof getApi>

export const uploads = { getApi }
