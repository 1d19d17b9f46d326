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

/** Stores which files belong to a draft. Without files, removes its entry. */
function updateIndex(draft: string, files: PendingFile[]) {
  const isEmpty = !files.length
  if (isEmpty && !index.value[draft]) return
  index.change(({ [draft]: _previousFiles, ...otherDrafts }) =>
    isEmpty ? otherDrafts : { ...otherDrafts, [draft]: files },
  )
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
      const pendingFiles = index.value[draft] ?? []
      for (const pendingFile of pendingFiles) {
        const file = await store.get(pendingFile)
        if (file) storedFiles.set(file, pendingFile)
      }
      if (!scope.active) return
      if (storedFiles.size < pendingFiles.length) showLostPhotos()
      void uploadApi().uploadAll([...storedFiles.keys()])
    }
    /** Stores the files that aren't uploaded yet, and forgets the others. */
    async function storeFiles() {
      const currentFiles = new Map<File, PendingFile>()
      for (const file of uploadApi().files()) {
        const pendingFile = storedFiles.get(file) ?? (await store.put(file))
        currentFiles.set(file, pendingFile)
      }
      storedFiles = currentFiles
      // After the form was closed, its stored files must stay for the next time.
      if (scope.active) updateIndex(draft, [...currentFiles.values()])
    }

    // Run one step after the other, since storing a photo can take seconds.
    let lastStep = resumeUploads().then(storeFiles)
    watch(
      () => uploadApi().files(),
      () => (lastStep = lastStep.then(storeFiles)),
    )
    return async function areFilesKept(): Promise<boolean> {
      await lastStep
      return index.isStored.value
    }
  },
}
