import { fileStore, type KeptFile } from '@/core/waiting/fileStore.ts'
import { personalLog } from '@/core/waiting/personalLog.ts'
import { getCurrentScope, watch } from 'vue'
import { tellLost } from '../uploads/missingFiles.ts'
import type { UploadApi } from '../uploads/uploads.ts'

const store = fileStore('draftFiles')
const log = personalLog(
  'draftFiles',
  {} as Record<string, KeptFile[]>,
  store.neededBy(drafts => Object.values(drafts).flat()),
)

function note(draft: string, files: KeptFile[]) {
  if (!files.length && !log.value[draft]) return
  log.change(({ [draft]: _former, ...others }) => (files.length ? { ...others, [draft]: files } : others))
}

export const unsentFiles = {
  areThere: (draft: string) => draft in log.value,
  forget: (draft: string) => note(draft, []),
  /**
   * Keeps on the device what a form has not brought to the server yet, as long as it has its draft, and goes on with what
   * was left there. Gives a way to learn whether that would outlast the app.
   */
  keep(draft: string, uploadApi: () => UploadApi) {
    const scope = getCurrentScope()!
    let kept = new Map<File, KeptFile>()

    async function goOn() {
      const left = log.value[draft] ?? []
      for (const one of left) {
        const file = await store.get(one)
        if (file) kept.set(file, one)
      }
      if (!scope.active) return
      if (kept.size < left.length) tellLost()
      void uploadApi().uploadAll([...kept.keys()])
    }
    async function keepNow() {
      const now = new Map<File, KeptFile>()
      for (const file of uploadApi().files()) now.set(file, kept.get(file) ?? (await store.put(file)))
      kept = now
      // Whoever has left the form finds there what it had.
      if (scope.active) note(draft, [...now.values()])
    }

    let last = goOn().then(keepNow)
    watch(
      () => uploadApi().files(),
      () => (last = last.then(keepNow)),
    )
    return async () => {
      await last
      return log.isKept.value
    }
  },
}
