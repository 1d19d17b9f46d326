import { hasValue } from '@/core/text.ts'
import type { AttachmentRecord, UploadTicket } from '@api/entries/attachments.ts'
import type { Id } from '@api/common.ts'
import { ref, shallowRef } from 'vue'
import { tellForgotten } from '../uploads/missingFiles.ts'
import { changeOf, nameOf, type FileChange } from '../uploads/shownFiles.ts'
import type { Fields } from '../uploads/uploadQueue.ts'
import { getApi } from '../uploads/uploads.ts'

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
  /** What the entry had. Former versions of the app didn't keep it: then all counts as hers. */
  before?: AttachmentRecord[]
}

/** Without checklists, which have to be copied themselves, and links between entries, which belong to those alone. */
export const namesOf = (files: AttachmentRecord[]) =>
  files.filter(({ role }) => role !== 'checklist' && !role.includes('/')).map(nameOf)

/**
 * The files of a form. Of an entry that it changes it knows what that had: what she makes of it, she makes of whatever the
 * entry has by the time of the save. All else that a form begins with, from a draft or a template, becomes hers.
 */
export function formFiles(path: string, newSubject: () => Fields) {
  const uploadApi = shallowRef(getApi(path, newSubject()))
  /** They lie with a draft or a template, and have to be copied with the save. */
  const areCopies = ref(false)
  /** Those that came with the template. */
  let given: Id[] = []
  /** What the entry has, as far as she knows. */
  let before: AttachmentRecord[] = []
  const names = () => uploadApi.value.uploaded.map(({ ID }) => ID)
  /** What is taken care of. */
  const settled = ref<string>()

  /** Without the `own` entry they are copied. */
  function begin({ attachementPoolID: poolId, attachements }: EntryFiles, own?: Fields) {
    areCopies.value = !own
    before = own ? attachements : []
    uploadApi.value = getApi(path, { ...(own ?? newSubject()), poolId }, { uploaded: attachements })
  }

  const areLoose = () => uploadApi.value.ticket !== null && settled.value !== names().join()
  const settle = () => void (settled.value = names().join())

  /**
   * What was given becomes hers at once: a template may be changed before the form is sent, and a draft deleted on another
   * device. Where that fails, the save copies what is there then.
   */
  async function beginCopies(files: EntryFiles, some?: AttachmentRecord[]) {
    begin(files)
    given = names()
    if (!given.length) return
    const shown = uploadApi.value
    const own = getApi(path, newSubject())
    const copies = await own.addCopies(files.attachementPoolID, some).catch(() => undefined)
    // She has gone on with the files, or with another template.
    if (!copies || uploadApi.value !== shown || shown.isTouched()) return
    uploadApi.value = own
    areCopies.value = false
    given = names()
    settle()
  }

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
      return { subject, ticket, uploaded, areCopies: areCopies.value, before }
    },
    goOn({ subject, ticket, uploaded, areCopies: were, before: had = [] }: KeptUploads) {
      areCopies.value = were
      before = had
      uploadApi.value = getApi(path, subject, { uploaded, ticket })
    },
    /** Somebody else has saved the entry, which has these now. */
    catchUp({ attachementPoolID, attachements }: EntryFiles) {
      uploadApi.value.catchUp(attachementPoolID, attachements, before)
      before = attachements
    },
    /** Somebody has deleted the entry with its files: a new one gets only what is hers. */
    entryIsGone() {
      const { uploaded, catchUp } = uploadApi.value
      catchUp(0, [], before)
      before = []
      tellForgotten(uploaded.filter(({ ID }) => !names().includes(ID)))
    },
    /** What she has made of the entry's files, for a draft to keep. */
    change: (): FileChange => changeOf(namesOf(before), namesOf(uploadApi.value.uploaded)),
    /** Whether anybody will see some of them. */
    areShown() {
      const { uploaded, deleted } = uploadApi.value
      return uploaded.some(file => !hasValue(file.hidden) && !deleted.includes(file))
    },

    /** She goes on with a draft: all that it holds is hers. */
    async beginDraft(files: EntryFiles) {
      await beginCopies(files, files.attachements)
      given = []
    },

    /** These are the entry's own, and she goes on with a draft that changes it. */
    async goOnWith({ attachementPoolID, attachements }: EntryFiles, { added, takenOff }: FileChange) {
      const { uploaded, removeMultiple, addCopies } = uploadApi.value
      await removeMultiple(uploaded.flatMap(file => (takenOff.includes(nameOf(file)) ? file.ID : [])))
      const hers = attachements.filter(file => added.includes(nameOf(file)))
      if (hers.length) await addCopies(attachementPoolID, hers)
      settle()
    },

    /** Those of a template take the place of those of the former one. What somebody has added herself stays. */
    async beginTemplate(files: EntryFiles) {
      const { uploaded, isTouched, removeMultiple, addCopies } = uploadApi.value
      const hasOwn = isTouched() || uploaded.some(({ ID }) => !given.includes(ID))
      if (!hasOwn) return beginCopies(files)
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
      await uploadApi.value.settled(patience)
      await uploadApi.value.removeDeleted()
      if (!isWanted()) return undefined
      if (uploadApi.value.uploadIsReady()) return save()
      let saved: Saved | undefined
      await uploadApi.value.notReadyAlert(async () => {
        saved = await save()
      })
      return saved
    },

    /** What a save sends: to the entry whose files they are only what has changed, and all to another one. */
    async ticketFor(isOwn: boolean): Promise<UploadTicket | null> {
      const { ticket, uploaded, getTicket } = uploadApi.value
      const isChange = isOwn && !areCopies.value
      return ticket ?? (isChange || !uploaded.length ? null : getTicket())
    },
  }
}

export type FormFiles = ReturnType<typeof formFiles>
