import { router } from '@/core/pages/router.ts'

let queued: File | undefined
let clear = () => {}

/** A picture that was taken before choosing the form for it. */
export const queuedFile = {
  /** Passes a photo to the form that opens next. If that form doesn't use it, the photo is dropped. */
  put(file: File) {
    clear()
    queued = file
    /** The first page that opens after this. */
    let formPath: string | undefined
    const stopListening = router.afterEach((to, _from, failure) => {
      if (failure) return
      formPath ??= to.path
      const hasLeftForm = to.path !== formPath
      if (hasLeftForm) clear()
    })
    clear = () => {
      queued = undefined
      stopListening()
    }
  },
  take(): File | undefined {
    const file = queued
    clear()
    return file
  },
}
