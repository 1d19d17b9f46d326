import { createFileStore, type PendingFile } from '@/core/offline/fileStore.ts'
import { filePicker, type FileSource } from '@/device/filePicker.ts'

export type { PendingFile as KeptFile }

const store = createFileStore('checklistFiles')

/** Photos and other files of unsent answers. */
export const answerFiles = {
  ...store,
  /** Lets the user take a photo or select files, and stores them. */
  async choose(source: FileSource): Promise<PendingFile[]> {
    const chosen = await filePicker.get(source).catch(() => [])
    return Promise.all(chosen.map(store.put))
  },
}
