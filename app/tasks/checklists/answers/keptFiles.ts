import { fileStore, type KeptFile } from '@/core/waiting/fileStore.ts'
import { files, type FileSource } from '@/device/files.ts'

export type { KeptFile }

const kept = fileStore('checklistFiles')

/** Photos and other files of answers that wait. */
export const keptFiles = {
  ...kept,
  /** What somebody takes with the camera or chooses. */
  async choose(source: FileSource): Promise<KeptFile[]> {
    const chosen = await files.get(source).catch(() => [])
    return Promise.all(chosen.map(kept.put))
  },
}
