import { largeStore } from '@/device/largeStore.ts'
import { computed, shallowReactive } from 'vue'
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
  const unkept = shallowReactive(new Set<string>())
  const use = largeStore(name, 'files')
  const ownPrefix = () => `${ajax.getUID()} `

  async function remove(gone: KeptFile[]) {
    for (const { key } of gone) {
      inHand.delete(key)
      unkept.delete(key)
      await use('readwrite', stored => stored.delete(key)).catch(() => undefined)
    }
  }

  const read = async ({ key }: KeptFile): Promise<File | undefined> =>
    inHand.get(key) ?? use<File | undefined>('readonly', stored => stored.get(key))

  /** Removes what nothing needs that waits: somebody chose it and thought better of it. */
  async function sweep(needed: KeptFile[]) {
    const keys = await use('readonly', stored => stored.getAllKeys()).catch(() => [])
    const own = keys.map(String).filter(key => key.startsWith(ownPrefix()))
    const gone = own.filter(key => !needed.some(file => file.key === key))
    await remove(gone.map(key => ({ key, name: '' })))
  }

  /** false when the device has no room: this page alone has some of them then. */
  const areFilesKept = computed(() => !unkept.size)

  return {
    /** Settles when the file would outlast the app. */
    async put(file: File): Promise<KeptFile> {
      const key = ownPrefix() + makeid()
      inHand.set(key, file)
      await use('readwrite', stored => stored.put(file, key)).catch(() => unkept.add(key))
      return { key, name: file.name }
    },
    /** Fails where the device can't tell now: the file may well be there. */
    read,
    get: (file: KeptFile) => read(file).catch(() => undefined),
    /** For the log that names them: they stay as long as it does. */
    neededBy: <Log>(filesOf: (log: Log) => KeptFile[]) => ({
      areFilesKept,
      opened: (log: Log) => sweep(filesOf(log)),
      changed(log: Log, former: Log) {
        const needed = filesOf(log).map(({ key }) => key)
        return remove(filesOf(former).filter(({ key }) => !needed.includes(key)))
      },
    }),
  }
}
