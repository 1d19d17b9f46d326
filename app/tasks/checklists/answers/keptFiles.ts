import { fileStore, type KeptFile } from '@/core/waiting/fileStore.ts'
import { files, type FileSource } from '@/device/files.ts'

export type { KeptFile }

const store = fileStore('checklistFiles')

/** Photos and other files of unsent answers. */
export const pendingFiles = {
  ...store,
  /** Lets the user take a photo or select files, and stores them. */
  async choose(source: FileSource): Promise<KeptFile[]> {
    const chosen = await files.get(source).catch(() => [])
    return Promise.all(chosen.map(store.put))
  },
}
