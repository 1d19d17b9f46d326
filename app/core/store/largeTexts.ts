import { largeStore } from '@/device/largeStore.ts'

const use = largeStore('largeTexts', 'texts')

/** Some browsers never answer after their first start. Whoever waits is told what the server said, or why it didn't. */
const patience = 1000
/** Nobody waits a second time for one that doesn't answer. */
let isSilent = false

function unlessSilent<T>(asked: Promise<T>): Promise<T | undefined> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const nothing = new Promise<undefined>(done => {
    timer = setTimeout(() => {
      isSilent = true
      done(undefined)
    }, patience)
  })
  const answer = asked
    .finally(() => clearTimeout(timer))
    .then(found => {
      isSilent = false
      return found
    })
    .catch(() => undefined)
  return isSilent ? Promise.resolve(undefined) : Promise.race([answer, nothing])
}

/**
 * Answers of the server that a start needn't wait for. The browser reads its small store as a whole before it gives the
 * first word of it, and a directory of thousands of people would hold up every morning's first picture.
 */
export const largeTexts = {
  /** Nothing when there is none, or none that can be read. */
  get: (key: string) => unlessSilent(use<string | undefined>('readonly', stored => stored.get(key))),
  /** Whether there was room nobody needs to know: the server can give it again. */
  put: (key: string, text: string) => void use('readwrite', stored => stored.put(text, key)).catch(() => undefined),
  async remove(isMeant: (key: string) => boolean) {
    const keys = await unlessSilent(use('readonly', stored => stored.getAllKeys()))
    const meant = (keys ?? []).filter(key => isMeant(String(key)))
    await Promise.allSettled(meant.map(key => use('readwrite', stored => stored.delete(key))))
  },
}
