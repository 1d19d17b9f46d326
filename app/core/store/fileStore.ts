import { largeStore } from '@/device/largeStore.ts'
import { makeid } from '../random.ts'
import { ajax } from '../requests/ajax.ts'

/** A file that waits on the device for the server. */
export interface KeptFile {
  key: string
  name: string
}

/** Files are too large for the store in which everything else waits. */
export function fileStore(name: string) {
  /** What the device could not keep, or has not yet. */
  const inHand = new Map<string, File>()
  const use = largeStore(name, 'files')
  const ownPrefix = () => `${ajax.getUID()} `

  async function remove(gone: KeptFile[]) {
    for (const { key } of gone) {
      inHand.delete(key)
      await use('readwrite', stored => stored.delete(key)).catch(() => undefined)
    }
  }

  return {
    /** Settles when the file would outlast the app. */
    async put(file: File): Promise<KeptFile> {
      const key = ownPrefix() + makeid()
      inHand.set(key, file)
      await use('readwrite', stored => stored.put(file, key)).catch(() => undefined)
      return { key, name: file.name }
    },
    get: async ({ key }: KeptFile): Promise<File | undefined> =>
      inHand.get(key) ?? (await use<File | undefined>('readonly', stored => stored.get(key)).catch(() => undefined)),
    remove,
    /** Removes what nothing needs that waits: somebody chose it and thought better of it. */
    async sweep(needed: KeptFile[]) {
      const keys = await use('readonly', stored => stored.getAllKeys()).catch(() => [])
      const own = keys.map(String).filter(key => key.startsWith(ownPrefix()))
      const gone = own.filter(key => !needed.some(file => file.key === key))
      await remove(gone.map(key => ({ key, name: '' })))
    },
  }
}
