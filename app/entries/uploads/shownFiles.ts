import { sameId } from '@/core/text.ts'
import type { AttachmentRecord } from '@api/entries/attachments.ts'
import { computed, reactive, shallowRef } from 'vue'
import { isInText } from './fileMarkup.ts'

/** By this a file is known in all its copies, however it is called there. */
export const nameOf = ({ fileName, item }: AttachmentRecord): string => fileName || JSON.stringify(item ?? '')

/** What a form makes of the files that there were, by their names. */
export interface FileChange {
  added: string[]
  takenOff: string[]
}

export const changeOf = (before: string[], now: string[]): FileChange => ({
  added: now.filter(name => !before.includes(name)),
  takenOff: before.filter(name => !now.includes(name)),
})

/** The files that a form shows: those that its entry will have. The server knows each by a number of its own. */
export function shownFiles(first: AttachmentRecord[] = []) {
  const state = reactive({ files: [...first] })
  const text = shallowRef('')
  const wasInText = reactive(new Set<string>())
  const deleted = computed(() =>
    state.files.filter(file => wasInText.has(String(file.ID)) && !isInText(file, text.value)),
  )
  /** By the server's own numbers. */
  const takenOff: number[] = []

  /** A list that was sorted no longer tells it. */
  const indexOf = (record: AttachmentRecord) =>
    typeof record.index === 'number' ? record.index : state.files.findIndex(one => sameId(one.ID, record.ID))

  return {
    get all() {
      return state.files
    },
    indexOf,
    isTakenOff: (index: number) => takenOff.includes(index),

    add(records: AttachmentRecord[] = []) {
      // The same file chosen once more is the file that is there.
      state.files.push(...records.filter(one => !state.files.some(({ ID }) => sameId(ID, one.ID))))
    },
    takeOff(gone: AttachmentRecord[]) {
      takenOff.push(...gone.map(indexOf))
      state.files = state.files.filter(one => !gone.some(record => sameId(record.ID, one.ID)))
    },
    /** A picture that was cropped is another file, in the same place. */
    exchange(record: AttachmentRecord, fields?: Partial<AttachmentRecord>) {
      takenOff.push(indexOf(record))
      // The entry still has the former one.
      state.files = state.files.map(file => (sameId(file.ID, record.ID) ? { ...file, ...fields } : file))
    },
    /** The entry has these files now, in place of those `before`: she has made the same of them. */
    catchUp(files: AttachmentRecord[], before: AttachmentRecord[]) {
      const { added, takenOff } = changeOf(before.map(nameOf), state.files.map(nameOf))
      const theirs = files.filter(file => !takenOff.includes(nameOf(file)))
      const names = theirs.map(nameOf)
      const hers = state.files.filter(file => added.includes(nameOf(file)) && !names.includes(nameOf(file)))
      state.files = [...theirs, ...hers]
    },

    /** The text that the files belong to, as it is now. */
    follow(written: string) {
      text.value = written
      for (const file of state.files) if (isInText(file, written)) wasInText.add(String(file.ID))
    },
    /** Stood in the text and were deleted there. */
    get deleted() {
      return deleted.value
    },
  }
}
