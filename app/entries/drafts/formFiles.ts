import { hasValue } from '@/core/text.ts'
import type { AttachmentRecord, UploadTicket } from '@api/entries/attachments.ts'
import type { Id } from '@api/common.ts'
import { ref, shallowRef } from 'vue'
import { showDeletedFiles } from '../uploads/missingFiles.ts'
import { changeOf, nameOf, type FileChange } from '../uploads/shownFiles.ts'
import type { Fields } from '../uploads/uploadQueue.ts'
import { getApi } from '../uploads/uploads.ts'

const uploadTimeoutMs = 4000

/** The files of an entry, as the server sends them with it. */
export interface EntryFiles {
  attachementPoolID: Id
  attachements: AttachmentRecord[]
}

/** The files of a form as stored on this device, to continue with them after a restart of the app. */
export interface StoredUploads {
  subject: Fields
  ticket: UploadTicket | null
  uploaded: AttachmentRecord[]
  areCopies: boolean
  /**
   * The files that the entry had. Missing if stored by an older version of the app: then all files count as added by
   * the user.
   */
  before?: AttachmentRecord[]
}

/** Returns the names of these files, without checklists, which are copied separately, and links to other entries. */
export const fileNamesOf = (files: AttachmentRecord[]) =>
  files.filter(({ role }) => role !== 'checklist' && !role.includes('/')).map(nameOf)

/**
 * The files of a form. What a save does with them depends on where they come from:
 *
 * | The form shows                          | Its files                           | A save                            |
 * | --------------------------------------- | ----------------------------------- | --------------------------------- |
 * | the entry that is edited                | stay with the entry                 | applies only the user's changes   |
 * | that entry with a draft of its edit     | get the changes stored in the draft | applies only the user's changes   |
 * | a template, or the draft of a new entry | are copied into the form at once    | gives the copies to the new entry |
 * | a copied entry                          | stay with that entry                | copies them to the new entry      |
 *
 * So changes that others have made to the files of an edited entry survive. Example: the entry has the files a and b.
 * This user removes a and adds c. Meanwhile, another user removes b and adds d. After both saves, it has d and c.
 */
export function formFiles(path: string, newSubject: () => Fields) {
  const uploadApi = shallowRef(getApi(path, newSubject()))
  /** Whether the files still belong to another entry, a draft or a template, so that a save has to copy them. */
  const areCopies = ref(false)
  /** IDs of the files that came with the template. */
  let templateFileIDs: Id[] = []
  /** The files of the entry, as last sent by the server. */
  let before: AttachmentRecord[] = []
  /** IDs of the files that the form shows. */
  const fileIDs = () => uploadApi.value.uploaded.map(({ ID }) => ID)
  /** The joined IDs at the last save. They are compared with the current ones to detect unsaved changes. */
  const savedIDs = ref<string>()

  /**
   * Fills the form with these files. `entryIDs` identifies the entry that they belong to. Without it, they belong to
   * another entry, and saving the form copies them.
   */
  function begin({ attachementPoolID: poolId, attachements }: EntryFiles, entryIDs?: Fields) {
    areCopies.value = !entryIDs
    before = entryIDs ? attachements : []
    uploadApi.value = getApi(path, { ...(entryIDs ?? newSubject()), poolId }, { uploaded: attachements })
  }

  const hasUnsavedFiles = () => uploadApi.value.ticket !== null && savedIDs.value !== fileIDs().join()
  const markSaved = () => void (savedIDs.value = fileIDs().join())

  /**
   * Copies the files immediately, because the template may be changed, or the draft deleted, before the form is sent.
   * If copying fails, they are copied when the form is saved.
   */
  async function beginCopies(files: EntryFiles, selected?: AttachmentRecord[]) {
    begin(files)
    templateFileIDs = fileIDs()
    if (!templateFileIDs.length) return
    const shownApi = uploadApi.value
    const copyApi = getApi(path, newSubject())
    const copies = await copyApi.addCopies(files.attachementPoolID, selected).catch(() => undefined)
    if (!copies) return
    // Ignore the copies if the user has changed the files meanwhile, or has chosen another template.
    const hasChanged = uploadApi.value !== shownApi || shownApi.isTouched()
    if (hasChanged) return
    uploadApi.value = copyApi
    areCopies.value = false
    templateFileIDs = fileIDs()
    markSaved()
  }

  return {
    uploadApi,
    areCopies,
    begin,
    fileIDs,
    /** Whether files were added or removed since the last save. */
    hasUnsavedFiles,
    markSaved,
    toStored(): StoredUploads {
      const { subject, ticket, uploaded } = uploadApi.value
      return { subject, ticket, uploaded, areCopies: areCopies.value, before }
    },
    restore({ subject, ticket, uploaded, areCopies: wereCopies, before: storedBefore = [] }: StoredUploads) {
      areCopies.value = wereCopies
      before = storedBefore
      uploadApi.value = getApi(path, subject, { uploaded, ticket })
    },
    /** Call this after another user has saved the entry, which now has these files. */
    rebase({ attachementPoolID, attachements }: EntryFiles) {
      uploadApi.value.rebase(attachementPoolID, attachements, before)
      before = attachements
    },
    /**
     * Call this if another user has deleted the entry with its files. Only the files that this user has added remain,
     * for a new entry.
     */
    dropEntryFiles() {
      const { uploaded, rebase } = uploadApi.value
      rebase(0, [], before)
      before = []
      showDeletedFiles(uploaded.filter(({ ID }) => !fileIDs().includes(ID)))
    },
    /** Returns which files the user has added to the entry or removed from it, to store them in a draft. */
    change: (): FileChange => changeOf(fileNamesOf(before), fileNamesOf(uploadApi.value.uploaded)),
    hasVisibleFiles() {
      const { uploaded, deleted } = uploadApi.value
      return uploaded.some(file => !hasValue(file.hidden) && !deleted.includes(file))
    },

    /** Resumes a draft. All its files are copied and count as added by the user. */
    async beginDraft(files: EntryFiles) {
      await beginCopies(files, files.attachements)
      templateFileIDs = []
    },

    /**
     * Resumes the draft of an edit. `begin()` has already loaded the entry's own files, and this applies the draft's
     * changes to them.
     */
    async applyChange({ attachementPoolID, attachements }: EntryFiles, { added, takenOff }: FileChange) {
      const { uploaded, removeMultiple, addCopies } = uploadApi.value
      const removedFiles = uploaded.filter(file => takenOff.includes(nameOf(file)))
      await removeMultiple(removedFiles.map(({ ID }) => ID))
      const addedFiles = attachements.filter(file => added.includes(nameOf(file)))
      if (addedFiles.length) await addCopies(attachementPoolID, addedFiles)
      markSaved()
    },

    /** Replaces the files of the previous template with those of the new one. Files that the user has added stay. */
    async beginTemplate(files: EntryFiles) {
      const { uploaded, isTouched, removeMultiple, addCopies } = uploadApi.value
      const hasUserFiles = isTouched() || uploaded.some(({ ID }) => !templateFileIDs.includes(ID))
      if (!hasUserFiles) return beginCopies(files)

      const hadUnsavedFiles = hasUnsavedFiles()
      await removeMultiple(templateFileIDs)
      const copies = files.attachements.length ? await addCopies(files.attachementPoolID) : []
      templateFileIDs = copies.map(({ ID }) => ID)
      if (!hadUnsavedFiles) markSaved()
    },

    /** Links the new entry to the entry from which the user has created it. */
    async linkOrigin(subject: unknown) {
      const { uploaded, addReference } = uploadApi.value
      const isLinked = uploaded.some(({ role }) => role.endsWith('/origin'))
      if (!subject || isLinked) return
      const { itemType, type, ID, taskID, dayID, title } = subject as Partial<Record<string, Id>>
      const origin = { itemType, type, ID, taskID, dayID, title }
      await addReference(origin, `${itemType ?? type}/origin`, { hidden: true })
    },

    /**
     * Saves after the uploads in progress. If they take longer than a few seconds, asks the user whether to save
     * without the missing files. Doesn't save if `isWanted` returns false after the uploads.
     *
     * A user who would rather wait has to save again. They can edit the form meanwhile, so saving it automatically
     * could publish half a sentence.
     */
    async afterUploads<Saved>(
      save: () => Promise<Saved | undefined>,
      isWanted = () => true,
    ): Promise<Saved | undefined> {
      await uploadApi.value.settled(uploadTimeoutMs)
      await uploadApi.value.removeDeleted()
      if (!isWanted()) return undefined
      if (uploadApi.value.uploadIsReady()) return save()
      let saved: Saved | undefined
      await uploadApi.value.notReadyAlert(async () => {
        saved = await save()
      })
      return saved
    },

    /**
     * Returns the upload ticket to send when saving. If `isOwn`, the files already belong to the saved entry, which
     * needs a ticket only if they have changed. For any other entry, draft or template, the server copies all files of
     * the ticket.
     */
    async ticketFor(isOwn: boolean): Promise<UploadTicket | null> {
      const { ticket, uploaded, getTicket } = uploadApi.value
      if (ticket !== null) return ticket
      const belongToEntry = isOwn && !areCopies.value
      if (belongToEntry || !uploaded.length) return null
      return getTicket()
    },
  }
}

export type FormFiles = ReturnType<typeof formFiles>
