import { sameId } from '@/core/text.ts'
import type { AttachmentRecord } from '@api/entries/attachments.ts'
import { computed, reactive, shallowRef } from 'vue'
import { isInText } from './fileMarkup.ts'

/** Identifies a file in all its copies, regardless of its title. */
export const nameOf = ({ fileName, item }: AttachmentRecord): string => fileName || JSON.stringify(item ?? '')

/** Changes to a list of files, by the names from `nameOf()`. */
export interface FileChange {
  added: string[]
  takenOff: string[]
}

export const changeOf = (before: string[], now: string[]): FileChange => ({
  added: now.filter(name => !before.includes(name)),
  takenOff: before.filter(name => !now.includes(name)),
})

/**
 * Manages the files in a form, as the entry will have them after saving. The server identifies each file by an index.
 */
export function shownFiles(first: AttachmentRecord[] = []) {
  const state = reactive({ files: [...first] })
  const text = shallowRef('')
  const wasInText = reactive(new Set<string>())
  const deleted = computed(() =>
    state.files.filter(file => wasInText.has(String(file.ID)) && !isInText(file, text.value)),
  )
  /** Indexes of removed files. */
  const removedIndexes: number[] = []

  /** Returns the index by which the server identifies a file. Without one, it is the file's position in the list. */
  const indexOf = (record: AttachmentRecord) =>
    typeof record.index === 'number' ? record.index : state.files.findIndex(({ ID }) => sameId(ID, record.ID))
  const isIn = (files: AttachmentRecord[], file: AttachmentRecord) => files.some(({ ID }) => sameId(ID, file.ID))

  return {
    get all() {
      return state.files
    },
    indexOf,
    isRemoved: (index: number) => removedIndexes.includes(index),

    add(records: AttachmentRecord[] = []) {
      // Selecting the same file again doesn't duplicate it.
      const newFiles = records.filter(file => !isIn(state.files, file))
      state.files.push(...newFiles)
    },
    removeFiles(removedFiles: AttachmentRecord[]) {
      removedIndexes.push(...removedFiles.map(indexOf))
      state.files = state.files.filter(file => !isIn(removedFiles, file))
    },
    /** A cropped picture replaces the original at the same position. */
    replace(record: AttachmentRecord, fields?: Partial<AttachmentRecord>) {
      removedIndexes.push(indexOf(record))
      // Creates a new object, because the entry still shows the original.
      state.files = state.files.map(file => (sameId(file.ID, record.ID) ? { ...file, ...fields } : file))
    },
    /**
     * Called when another user has saved the entry, which now has `files` instead of `before`. Applies this user's
     * changes to the new files.
     */
    rebase(files: AttachmentRecord[], before: AttachmentRecord[]) {
      const { added, takenOff } = changeOf(before.map(nameOf), state.files.map(nameOf))
      const remainingFiles = files.filter(file => !takenOff.includes(nameOf(file)))
      // Both users may have added the same file.
      const remainingNames = remainingFiles.map(nameOf)
      const isAddedHere = (name: string) => added.includes(name) && !remainingNames.includes(name)
      const addedFiles = state.files.filter(file => isAddedHere(nameOf(file)))
      state.files = [...remainingFiles, ...addedFiles]
    },

    /** Updates the text that the files belong to. */
    setText(newText: string) {
      text.value = newText
      for (const file of state.files) {
        if (isInText(file, newText)) wasInText.add(String(file.ID))
      }
    },
    /** Files that were removed from the text. */
    get deleted() {
      return deleted.value
    },
  }
}
