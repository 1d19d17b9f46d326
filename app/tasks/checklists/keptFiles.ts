import { makeid } from '@/core/random.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { files, type FileSource } from '@/device/files.ts'
import { largeStore } from '@/device/largeStore.ts'

/** A photo or another file of an answer that waits. */
export interface KeptFile {
  key: string
  name: string
}

/** What the device could not keep, or has not yet. */
const inHand = new Map<string, File>()
const use = largeStore('checklistFiles', 'files')

const ownPrefix = () => `${ajax.getUID()} `

/** Files are too large for the store in which everything else waits. */
export const keptFiles = {
  /** Settles when the file would outlast the app. */
  async put(file: File): Promise<KeptFile> {
    const key = ownPrefix() + makeid()
    inHand.set(key, file)
    await use('readwrite', stored => stored.put(file, key)).catch(() => undefined)
    return { key, name: file.name }
  },
  /** What somebody takes with the camera or chooses. */
  async choose(source: FileSource): Promise<KeptFile[]> {
    const chosen = await files.get(source).catch(() => [])
    return Promise.all(chosen.map(keptFiles.put))
  },
  get: async ({ key }: KeptFile): Promise<File | undefined> =>
    inHand.get(key) ?? (await use<File | undefined>('readonly', stored => stored.get(key)).catch(() => undefined)),
  async remove(gone: KeptFile[]) {
    for (const { key } of gone) {
      inHand.delete(key)
      await use('readwrite', stored => stored.delete(key)).catch(() => undefined)
    }
  },
  /** Removes what belongs to no answer: somebody chose it and thought better of it. */
  async sweep(needed: KeptFile[]) {
    const keys = await use('readonly', stored => stored.getAllKeys()).catch(() => [])
    const own = keys.map(String).filter(key => key.startsWith(ownPrefix()))
    const gone = own.filter(key => !needed.some(file => file.key === key))
    await keptFiles.remove(gone.map(key => ({ key, name: '' })))
  },
}
