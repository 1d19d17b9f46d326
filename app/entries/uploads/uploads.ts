import { ajax } from '@/core/requests/ajax.ts'
import { answerOf } from '@/core/requests/refusal.ts'
import { hasValue, sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/confirmModal.ts'
import type {
  AttachmentRecord,
  CropAnswer,
  PicturePercentages,
  TicketAnswer,
  UploadAnswer,
  UploadTicket,
} from '@api/attachments.ts'
import type { Answer, Id } from '@api/common.ts'
import { computed, reactive, shallowRef } from 'vue'
import { isInText } from './fileMarkup.ts'
import { tooLargeText, uploadQueue, type Fields, type Transfer } from './uploadQueue.ts'
import { upright } from './upright.ts'
import { videoFrame } from './videoFrame.ts'

export interface UploadOptions {
  /** A session that is open already. */
  ticket?: UploadTicket
  /** What the entry has; it is shown, and can be taken off. */
  uploaded?: AttachmentRecord[]
  /** Only the newest stay. */
  maxFiles?: number
}

/** What others have made of the entry is no part of the form. */
const isOfForm = ({ role }: AttachmentRecord) => !role.includes('/')
/** References have no file to tell them apart. */
const isCopy = (one: AttachmentRecord, other: AttachmentRecord) =>
  sameId(one.ID, other.ID) || (!!one.fileName && one.fileName === other.fileName && one.title === other.title)

/** In bytes, as the server said with the last ticket. */
let maxFileSize: number | undefined

interface MissingWords {
  text: string
  /** What the button says that goes on without the files. */
  ignore: string
}

/**
 * The files of one form. They are collected on the server under a ticket; the save of the form sends the ticket, and
 * the server then gives the entry what was added here, and takes off what was removed.
 */
export function getApi(path: string, subject: Fields = {}, options: UploadOptions = {}) {
  const state = reactive({
    ticket: (options.ticket ?? null) as UploadTicket | null,
    uploaded: [...(options.uploaded ?? [])],
  })
  let asked: Promise<UploadTicket> | undefined = options.ticket ? Promise.resolve(options.ticket) : undefined
  const text = shallowRef('')
  const wasInText = reactive(new Set<string>())
  const deleted = computed(() =>
    state.uploaded.filter(file => wasInText.has(String(file.ID)) && !isInText(file, text.value)),
  )
  /** By the server's own numbers. */
  const takenOff: number[] = []
  let pastedCount = 0

  async function askTicket(): Promise<UploadTicket> {
    const answer = await ajax(`${path}/getTicket`).post<TicketAnswer>(subject, false)
    maxFileSize = answer.maxFileSize
    const isReplaced = state.ticket !== null
    /** They were deleted with their entry. */
    const areGone = Boolean(subject.poolId) && answer.files?.length === 0 && state.uploaded.length > 0
    state.ticket = answer.ticket
    if (isReplaced || areGone) await beginAnew(answer.ticket, answer.files ?? [])
    return answer.ticket
  }
  /** With the old ticket the server has forgotten what was added and taken off here. */
  async function beginAnew(ticket: UploadTicket, files: number[]) {
    const lost = state.uploaded.filter(file => !files.includes(indexOf(file)))
    takeOff(lost)
    const indexes = files.filter(file => takenOff.includes(file))
    if (indexes.length) await ajax(`${path}/remove`).post<Answer>({ ...subject, ticket, indexes }, false)
    const names = lost.filter(file => !hasValue(file.hidden)).map(({ title }) => title)
    if (names.length) {
      void confirmModal.tell({
        headline: lang.t('Please add these files once more', 'attachments'),
        text: lang.t('This form was open for so long that they are no longer there: %names', 'attachments', {
          '%names': lang.list(names),
        }),
        bold: names,
      })
    }
  }
  const getTicket = () =>
    (asked ??= askTicket().catch(failure => {
      asked = undefined
      throw failure
    }))

  /** A ticket that the server no longer knows is replaced once. */
  async function withTicket<T>(send: (ticket: UploadTicket) => Promise<T>): Promise<T> {
    const ticket = await getTicket()
    try {
      return await send(ticket)
    } catch (failure) {
      if (answerOf(failure).error !== 'invalidTicket') throw failure
      if (state.ticket === ticket) asked = undefined
      return send(await getTicket())
    }
  }

  const change = <A extends Answer>(action: string, fields: Fields): Promise<A> =>
    withTicket(ticket => ajax(`${path}/${action}`).post<A>({ ...subject, ...fields, ticket }, false))

  function add(records: AttachmentRecord[] = []) {
    // The same file chosen once more is the file that is there.
    state.uploaded.push(...records.filter(one => !state.uploaded.some(({ ID }) => sameId(ID, one.ID))))
    if (options.maxFiles) state.uploaded.splice(0, state.uploaded.length - options.maxFiles)
  }
  const takeOff = (gone: AttachmentRecord[]) => {
    takenOff.push(...gone.map(indexOf))
    state.uploaded = state.uploaded.filter(one => !gone.some(record => sameId(record.ID, one.ID)))
  }
  /** The server's own number; a list that was sorted no longer tells it. */
  const indexOf = (record: AttachmentRecord) =>
    typeof record.index === 'number' ? record.index : state.uploaded.findIndex(one => sameId(one.ID, record.ID))

  async function send({ parameters, progress, timeout, ...transfer }: Transfer): Promise<AttachmentRecord> {
    const file = await upright(transfer.file)
    const frame = await videoFrame(file)
    return withTicket(async ticket => {
      if (maxFileSize && file.size > maxFileSize) throw tooLargeText(maxFileSize)
      const form = new FormData()
      for (const [name, value] of Object.entries({ ...subject, ...parameters, frame, ticket })) {
        if (value != null) form.append(name, String(value))
      }
      // Last, so that the server knows what the file is for before it arrives.
      form.append('file', file, file.name)
      const { files } = await ajax(`${path}/add`, { progress, timeout }).post<UploadAnswer>(form, false)
      return files[0]!
    })
  }

  const queue = uploadQueue({
    send,
    arrived: record => add([record]),
    takeBack: record => change('remove', { index: record.index }),
  })

  /** Browsers call every pasted picture the same, or nothing at all. */
  function named(file: File, isPasted: boolean): File {
    if (file.name && !/^blob$/i.test(file.name) && !(isPasted && /^image\.\w+$/.test(file.name))) return file
    const ending = file.type.split('/')[1]?.toLowerCase().replace(/\W.*/, '') ?? 'png'
    return new File([file], `${lang.t('Pasted picture', 'attachments')} ${++pastedCount}.${ending}`, {
      type: file.type,
    })
  }

  async function removeMultiple(ids: Id[]) {
    const gone = state.uploaded.filter(record => ids.some(id => sameId(id, record.ID)))
    if (!gone.length) return
    await change('remove', { indexes: gone.map(indexOf) })
    takeOff(gone)
  }

  return {
    subject,
    getTicket,
    /** What the form's save sends; none while nothing has changed. */
    get ticket() {
      return state.ticket
    },
    /** What the entry will have. */
    get uploaded() {
      return state.uploaded
    },
    /** Files on their way, in their order. */
    get uploading() {
      return queue.uploading
    },
    files: queue.files,
    doUpload: queue.doUpload,
    retry: queue.retry,
    retryLost: queue.retryLost,
    cancelUpload: queue.cancelUpload,
    /** Picked, dropped or pasted files. */
    uploadAll: (files: File[], isPasted = false) =>
      Promise.all(files.map(file => queue.doUpload(named(file, isPasted)))),

    async remove(record: AttachmentRecord) {
      await change('remove', { index: indexOf(record) })
      takeOff([record])
    },
    removeMultiple,
    /** Somebody else has saved the entry: it has these files now, in place of those `before`. */
    catchUp(poolId: Id, files: AttachmentRecord[], before: AttachmentRecord[]) {
      // The next ticket begins with them.
      subject.poolId = poolId
      const own = state.uploaded.filter(file => !before.some(({ ID }) => sameId(ID, file.ID)))
      state.uploaded = [...files.filter(file => !takenOff.includes(indexOf(file))), ...own]
    },
    /** The text that the files belong to, as it is now. */
    follow(written: string) {
      text.value = written
      for (const file of state.uploaded) if (isInText(file, written)) wasInText.add(String(file.ID))
    },
    /** Stood in the text and were deleted there. They go with the save, since until then "undo" brings them back. */
    get deleted() {
      return deleted.value
    },
    /** To be called before the save, which gives the entry all that the server has: also what somebody has given up. */
    async removeDeleted() {
      await removeMultiple(deleted.value.map(({ ID }) => ID))
      if (state.ticket) await queue.clear(() => change('remove', { shown: state.uploaded.map(indexOf) }))
    },
    /** Nobody will save what was added here. Until the server hears so, it counts as unsaved. */
    async discard() {
      const { ticket } = state
      if (ticket) await ajax(`${path}/remove`).post<Answer>({ ...subject, ticket, shown: [] }, false)
    },
    /** Attaches an entry or a file that exists, in place of `replaced` when that is given. */
    async addReference(
      item: unknown,
      role: string,
      { hidden = false, replaced, directlyAddTo = null as Fields | null }: ReferenceOptions = {},
    ): Promise<AttachmentRecord | undefined> {
      const place = replaced && { replaceIndex: indexOf(replaced) }
      const answer = await change<UploadAnswer>('addRef', { item, hidden, role, directlyAddTo, ...place })
      if (replaced) takeOff([replaced])
      add(answer.files)
      return answer.files?.[0]
    },
    /** Copies of another entry's files. What is here, or on its way, stays. */
    async addCopies(poolId: Id): Promise<AttachmentRecord[]> {
      const { files = [] } = await change<UploadAnswer>('addCopies', { poolId })
      add(files)
      return files
    },
    /**
     * Before a form is saved that began with copies: what it no longer shows of the files that are `there`, where it is
     * saved to, goes from there, too.
     */
    async keepOnlyShown(there: AttachmentRecord[]) {
      const gone = there.filter(file => isOfForm(file) && !state.uploaded.some(one => isCopy(one, file)))
      if (gone.length) await change('remove', { indexes: gone.map(({ index }) => index) })
    },
    async cropImage(record: AttachmentRecord, newPicturePercentages: PicturePercentages) {
      const answer = await change<CropAnswer>('cropImage', { index: indexOf(record), newPicturePercentages })
      takenOff.push(indexOf(record))
      Object.assign(record, answer.new)
    },
    async addExternalLink(link: string): Promise<AttachmentRecord[]> {
      const { files = [] } = await change<UploadAnswer>('addExternalLink', { link })
      add(files)
      return files
    },

    uploadIsReady: () => !queue.uploading.length,
    /** Waiting is the advice, or another attempt; `submit` goes on without the files that aren't there yet. */
    async notReadyAlert(submit?: () => unknown, words: Partial<MissingWords> = {}) {
      const failed = queue.uploading.filter(({ state }) => state === 'failed')
      const isStuck = failed.length === queue.uploading.length
      const lost = isStuck ? failed.filter(({ refused }) => !refused) : []
      const advice = lost.length
        ? { id: 'again' as const, text: lang.t('Try again', 'attachments') }
        : { id: 'wait' as const, text: isStuck ? lang.t('Cancel', 'attachments') : lang.t('Wait', 'attachments') }
      const answer = await confirmModal.ask({
        headline: isStuck ? lang.t('Upload failed', 'attachments') : lang.t('Upload not completed', 'attachments'),
        text:
          words.text ??
          (isStuck
            ? lang.t(
                'At least one file could not be uploaded. If you submit now, it will not be attached.',
                'attachments',
              )
            : lang.t(
                'At least one upload is not completed. If you submit before it is finished the file will not be attached.',
                'attachments',
              )),
        buttons: [
          ...(submit
            ? [
                {
                  id: 'ignore' as const,
                  text: words.ignore ?? lang.t('Submit anyway', 'attachments'),
                  kind: 'danger' as const,
                },
              ]
            : []),
          { ...advice, kind: 'primary' },
        ],
      })
      if (answer === 'ignore') await submit?.()
      if (answer === 'again') lost.forEach(queue.retry)
    },
  }
}

interface ReferenceOptions {
  hidden?: boolean
  replaced?: AttachmentRecord
  /** An entry that gets it at once, without a save. */
  directlyAddTo?: Fields | null
}

export type UploadApi = ReturnType<typeof getApi>

export const uploads = { getApi }
