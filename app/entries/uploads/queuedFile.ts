import { router } from '@/core/pages/router.ts'

let waiting: File | undefined
let forget = () => {}

/** A picture that was taken before the form was chosen which it belongs to. */
export const queuedFile = {
  /** To be called before the form opens. What that doesn't take is not left to another one. */
  put(file: File) {
    forget()
    waiting = file
    let form: string | undefined
    const release = router.afterEach((to, _from, failure) => {
      if (failure) return
      form ??= to.path
      if (to.path !== form) forget()
    })
    forget = () => {
      waiting = undefined
      release()
    }
  },
  take(): File | undefined {
    const file = waiting
    forget()
    return file
  },
}
