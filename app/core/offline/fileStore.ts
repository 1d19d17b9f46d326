import { openIndexedDbTable } from '@/device/indexedDbTable.ts'
import { computed, shallowReactive } from 'vue'
import { makeid } from '../random.ts'
import { ajax } from '../requests/ajax.ts'

/** A file on this device that isn't uploaded yet. */
export interface PendingFile {
  key: string
  name: string
}

interface FileInMemory {
  file: File
  /** Resolves when the file is stored on the device, or if that has failed. */
  stored: Promise<void>
  /** Whether it comes from the device's storage, and not from the user. */
  wasRead?: boolean
}

/** Stores files in IndexedDB: they are too large for localStorage, which holds all other pending data. */
export function createFileStore(name: string) {
  /**
   * Files added or read since the page was loaded. They are also in memory, since storing them may take a while, or fail.
   */
  const filesInMemory = new Map<string, FileInMemory>()
  const unstoredKeys = shallowReactive(new Set<string>())
  const accessTable = openIndexedDbTable(name, 'files')
  const ownPrefix = () => `${ajax.getUID()} `

  async function remove(files: PendingFile[]) {
    // Forget all files before the first wait: if one is added again meanwhile, it needs a new key.
    for (const { key } of files) {
      filesInMemory.delete(key)
      unstoredKeys.delete(key)
    }
    for (const { key } of files) {
      await accessTable('readwrite', table => table.delete(key)).catch(() => undefined)
    }
  }

  async function write(key: string, file: File): Promise<void> {
    try {
      await accessTable('readwrite', table => table.put(file, key))
    } catch {
      const isStillNeeded = filesInMemory.has(key)
      if (isStillNeeded) unstoredKeys.add(key)
    }
  }

  /** Starts to store a file, unless that was done before. Returns its reference at once. */
  function add(file: File): PendingFile {
    const { name } = file
    for (const [key, known] of filesInMemory) {
      if (known.file === file) return { key, name }
    }
    const key = ownPrefix() + makeid()
    filesInMemory.set(key, { file, stored: write(key, file) })
    return { key, name }
  }

  async function read({ key }: PendingFile): Promise<File | undefined> {
    const known = filesInMemory.get(key)
    if (known && !known.wasRead) return known.file
    // Read it again each time: phones may invalidate an earlier copy while the app is in the background.
    const file = await accessTable<File | undefined>('readonly', table => table.get(key))
    // Remember its key, so that `add()` doesn't store it a second time.
    if (file) filesInMemory.set(key, { file, stored: Promise.resolve(), wasRead: true })
    return file
  }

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
    add,
    /**
     * Stores a file, so that it survives a restart of the app. Also resolves if that fails: `areFilesKept` is false
     * then.
     */
    async put(file: File): Promise<PendingFile> {
      const pendingFile = add(file)
      await filesInMemory.get(pendingFile.key)?.stored
      return pendingFile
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
