import { router } from '@/core/pages/router.ts'

let queued: File | undefined
let clear = () => {}

/** A picture that was taken before choosing the form for it. */
export const queuedFile = {
  /** Passes a photo to the form that opens next. If that form doesn't use it, the photo is dropped. */
  put(file: File) {
    clear()
    queued = file
    let form: string | undefined
    const release = router.afterEach((to, _from, failure) => {
      if (failure) return
      form ??= to.path
      if (to.path !== form) clear()
    })
    clear = () => {
      queued = undefined
      release()
    }
  },
  take(): File | undefined {
    const file = queued
    clear()
    return file
  },
}
