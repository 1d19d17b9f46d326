import { openIndexedDbTable } from '@/device/indexedDbTable.ts'
import { computed, shallowReactive } from 'vue'
import { makeid } from '../random.ts'
import { ajax } from '../requests/ajax.ts'

/** A file on this device that isn't uploaded yet. */
export interface PendingFile {
  key: string
  name: string
}

/** Stores files in IndexedDB: they are too large for localStorage, which holds all other pending data. */
export function createFileStore(name: string) {
  /** Files added since the page was loaded. They are also in memory, since storing them may take a while, or fail. */
  const filesInMemory = new Map<string, File>()
  const unstoredKeys = shallowReactive(new Set<string>())
  const accessTable = openIndexedDbTable(name, 'files')
  const ownPrefix = () => `${ajax.getUID()} `

  async function remove(files: PendingFile[]) {
    for (const { key } of files) {
      filesInMemory.delete(key)
      unstoredKeys.delete(key)
      await accessTable('readwrite', table => table.delete(key)).catch(() => undefined)
    }
  }

  const read = async ({ key }: PendingFile): Promise<File | undefined> =>
    filesInMemory.get(key) ?? accessTable<File | undefined>('readonly', table => table.get(key))

  /** Deletes the user's stored files that aren't in `needed`, such as photos that were picked and then discarded. */
  async function sweep(needed: PendingFile[]) {
    const keys = await accessTable('readonly', table => table.getAllKeys()).catch(() => [])
    const ownKeys = keys.map(String).filter(key => key.startsWith(ownPrefix()))
    const unneededKeys = ownKeys.filter(key => !needed.some(file => file.key === key))
    await remove(unneededKeys.map(key => ({ key, name: '' })))
  }

  /**
   * Whether all files are stored. If the device is out of space, some of them exist only in the memory of this page.
   */
  const areFilesKept = computed(() => !unstoredKeys.size)

  return {
    /**
     * Stores a file, so that it survives a restart of the app. Also resolves if that fails: `areFilesKept` is false
     * then.
     */
    async put(file: File): Promise<PendingFile> {
      const key = ownPrefix() + makeid()
      filesInMemory.set(key, file)
      await accessTable('readwrite', table => table.put(file, key)).catch(() => unstoredKeys.add(key))
      return { key, name: file.name }
    },
    /** Reads a stored file. Rejects if the device's storage can't be read now, since the file may still exist. */
    read,
    get: (file: PendingFile) => read(file).catch(() => undefined),
    /**
     * Hooks for the user store that refers to these files: a file is deleted once that store no longer refers to it.
     */
    cleanUpHooks: <Data>(filesOf: (data: Data) => PendingFile[]) => ({
      areFilesKept,
      opened: (data: Data) => sweep(filesOf(data)),
      changed(data: Data, previous: Data) {
        const needed = filesOf(data).map(({ key }) => key)
        return remove(filesOf(previous).filter(({ key }) => !needed.includes(key)))
      },
    }),
  }
}
