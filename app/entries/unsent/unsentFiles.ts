import { createFileStore, type PendingFile } from '@/core/offline/fileStore.ts'
import { createUserStore } from '@/core/offline/userStore.ts'
import { getCurrentScope, watch } from 'vue'
import { showLostPhotos } from '../uploads/missingFiles.ts'
import type { UploadApi } from '../uploads/uploads.ts'

const store = createFileStore('draftFiles')
const index = createUserStore(
  'draftFiles',
  {} as Record<string, PendingFile[]>,
  store.cleanUpHooks(drafts => Object.values(drafts).flat()),
)

function updateIndex(draft: string, files: PendingFile[]) {
  if (!files.length && !index.value[draft]) return
  index.change(({ [draft]: _former, ...others }) => (files.length ? { ...others, [draft]: files } : others))
}

export const unsentFiles = {
  areThere: (draft: string) => draft in index.value,
  forget: (draft: string) => updateIndex(draft, []),
  /**
   * Stores a form's files on this device until they are uploaded, and resumes the uploads that were left unfinished.
   * Returns a function that resolves with whether the files would survive a restart of the app.
   */
  keep(draft: string, uploadApi: () => UploadApi) {
    const scope = getCurrentScope()!
    let storedFiles = new Map<File, PendingFile>()

    async function resumeUploads() {
      const unfinished = index.value[draft] ?? []
      for (const one of unfinished) {
        const file = await store.get(one)
        if (file) storedFiles.set(file, one)
      }
      if (!scope.active) return
      if (storedFiles.size < unfinished.length) showLostPhotos()
      void uploadApi().uploadAll([...storedFiles.keys()])
    }
    async function storeFiles() {
      const now = new Map<File, PendingFile>()
      for (const file of uploadApi().files()) now.set(file, storedFiles.get(file) ?? (await store.put(file)))
      storedFiles = now
      // After the form was closed, its stored files must stay for the next time.
      if (scope.active) updateIndex(draft, [...now.values()])
    }

    let last = resumeUploads().then(storeFiles)
    watch(
      () => uploadApi().files(),
      () => (last = last.then(storeFiles)),
    )
    return async () => {
      await last
      return index.isStored.value
    }
  },
}
