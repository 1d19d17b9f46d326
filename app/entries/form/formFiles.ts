import { hasValue } from '@/core/text.ts'
import type { AttachmentRecord, UploadTicket } from '@api/attachments.ts'
import type { Id } from '@api/common.ts'
import { ref, shallowRef, watch } from 'vue'
import type { Fields } from '../uploads/uploadQueue.ts'
import { getApi } from '../uploads/uploads.ts'
import { contentOf } from './begun.ts'

const patience = 4000

/** The files of an entry, as its own reading tells them. */
export interface EntryFiles {
  attachementPoolID: Id
  attachements: AttachmentRecord[]
}

/** Enough to go on with the same files after the app has ended. */
export interface KeptUploads {
  subject: Fields
  ticket: UploadTicket | null
  uploaded: AttachmentRecord[]
  areCopies: boolean
}

/** The files of a form: those of the entry that it changes, or copies of what a draft or a template holds. */
export function formFiles(path: string, newSubject: () => Fields) {
  const uploadApi = shallowRef(getApi(path, newSubject()))
  /** They lie with a draft or a template, and have to be copied with the save. */
  const areCopies = ref(false)
  /** Those that came with the template. */
  let given: Id[] = []
  const names = () => uploadApi.value.uploaded.map(({ ID }) => ID)
  /** What is taken care of. */
  const settled = ref<string>()

  /** Without the `own` entry they are copied. */
  function begin({ attachementPoolID: poolId, attachements }: EntryFiles, own?: Fields) {
    areCopies.value = !own
    uploadApi.value = getApi(path, { ...(own ?? newSubject()), poolId }, { uploaded: attachements })
  }

  const areLoose = () => uploadApi.value.ticket !== null && settled.value !== names().join()
  const settle = () => void (settled.value = names().join())

  /**
   * The files of a template become hers at once: a colleague may change it before the form is sent. Where that fails, the
   * save copies what is there then.
   */
  async function copyGiven(poolID: Id) {
    const shown = uploadApi.value
    const own = getApi(path, newSubject())
    const copies = await own.addCopies(poolID).catch(() => undefined)
    // She has gone on with the files, or with another template.
    if (!copies || uploadApi.value !== shown || shown.isTouched()) return
    uploadApi.value = own
    areCopies.value = false
    given = names()
    settle()
  }

  const uploadsSettle = () =>
    new Promise<void>(done => {
      const isSettled = () => uploadApi.value.uploading.every(({ state }) => state === 'failed')
      watch(isSettled, is => is && done(), { immediate: true })
      setTimeout(done, patience)
    })

  return {
    uploadApi,
    areCopies,
    begin,
    names,
    /** Something was added or taken off that would get lost. */
    areLoose,
    settle,
    toKeep(): KeptUploads {
      const { subject, ticket, uploaded } = uploadApi.value
      return { subject, ticket, uploaded, areCopies: areCopies.value }
    },
    goOn({ subject, ticket, uploaded, areCopies: were }: KeptUploads) {
      areCopies.value = were
      uploadApi.value = getApi(path, subject, { uploaded, ...(ticket && { ticket }) })
    },
    /** Somebody else has saved the entry: it has these now, in place of those `before`. */
    catchUp: ({ attachementPoolID, attachements }: EntryFiles, before: AttachmentRecord[]) =>
      uploadApi.value.catchUp(attachementPoolID, attachements, before),
    /** Whether anybody will see some of them. */
    areShown() {
      const { uploaded, deleted } = uploadApi.value
      return uploaded.some(file => !hasValue(file.hidden) && !deleted.includes(file))
    },

    /**
     * These are the entry's own now, and she goes on with a draft that changes it. When that was begun there were the
     * `former` ones: what others have added or taken off since stays so.
     */
    async goOnWith({ attachementPoolID, attachements }: EntryFiles, former: string[] = []) {
      const { uploaded, removeMultiple, addCopies } = uploadApi.value
      const own = names()
      const [there, kept] = [uploaded, attachements].map(files => files.map(contentOf))
      const isAdded = (file: AttachmentRecord) => !['', ...there!, ...former].includes(contentOf(file))
      const isGone = (file: AttachmentRecord) =>
        former.includes(contentOf(file)) && !['', ...kept!].includes(contentOf(file))
      await removeMultiple(uploaded.filter(isGone).map(({ ID }) => ID))
      if (attachements.some(isAdded)) {
        const copies = await addCopies(attachementPoolID)
        await removeMultiple(copies.flatMap(file => (isAdded(file) || own.includes(file.ID) ? [] : file.ID)))
      }
      settle()
    },

    /** Those of a template take the place of those of the former one. What somebody has added herself stays. */
    async beginTemplate(files: EntryFiles) {
      const { uploaded, isTouched, removeMultiple, addCopies } = uploadApi.value
      const hasOwn = isTouched() || uploaded.some(({ ID }) => !given.includes(ID))
      if (!hasOwn) {
        begin(files)
        given = names()
        if (given.length) await copyGiven(files.attachementPoolID)
        return
      }
      const wereLoose = areLoose()
      await removeMultiple(given)
      given = files.attachements.length ? (await addCopies(files.attachementPoolID)).map(({ ID }) => ID) : []
      if (!wereLoose) settle()
    },

    /** The entry from which somebody came to write this one shows on it. */
    async linkOrigin(subject: unknown) {
      const { uploaded, addReference } = uploadApi.value
      if (!subject || uploaded.some(({ role }) => role.endsWith('/origin'))) return
      const { itemType, type, ID, taskID, dayID, title } = subject as Partial<Record<string, Id>>
      const named = { itemType, type, ID, taskID, dayID, title }
      await addReference(named, `${itemType ?? type}/origin`, { hidden: true })
    },

    /** A picture that is nearly there is worth a moment. After that she says whether it is saved without. */
    async whenThere<Saved>(save: () => Promise<Saved | undefined>, isWanted = () => true): Promise<Saved | undefined> {
      await uploadsSettle()
      await uploadApi.value.removeDeleted()
      if (!isWanted()) return undefined
      if (uploadApi.value.uploadIsReady()) return save()
      let saved: Saved | undefined
      await uploadApi.value.notReadyAlert(async () => {
        saved = await save()
      })
      return saved
    },

    /** What a save sends: to the entry whose files they are, or to another one, which has those that are `there`. */
    async ticketFor(isOwn: boolean, there: AttachmentRecord[] = []): Promise<UploadTicket | null> {
      const api = uploadApi.value
      if (isOwn && !areCopies.value) return api.ticket
      await api.keepOnlyShown(there)
      return api.ticket ?? (api.uploaded.length ? api.getTicket() : null)
    },
  }
}

export type FormFiles = ReturnType<typeof formFiles>
