import { getCurrentScope, onScopeDispose, shallowRef, watch, type WatchSource } from 'vue'
import { follow, type Answers } from './follow.ts'
import { whenOnlineAgain } from './network.ts'
import { FailedReply } from './reply.ts'

/**
 * What a screen reads: `data` from the device, then fresh; `busy` until the first answer; `failed` with what the
 * request was rejected with. A newer reading makes an older one's answer worthless.
 * It reads again whenever `follows` changes.
 */
export function useReading<T>(ask: () => Answers<T>, follows?: WatchSource) {
  const data = shallowRef<T>()
  const busy = shallowRef(true)
  const failed = shallowRef<unknown>()
  let latest = 0

  async function reload(): Promise<void> {
    const own = ++latest
    const isLatest = () => own === latest
    const take = (answer: T) => {
      if (!isLatest()) return
      failed.value = undefined
      data.value = answer
      busy.value = false
    }
    const fail = (reason: unknown) => {
      if (!isLatest()) return
      // What is gone must not go on looking as if it were there.
      if (reason instanceof FailedReply && reason.status === 404) data.value = undefined
      failed.value = reason
      busy.value = false
    }
    busy.value = data.value === undefined
    const asked = ask()
    // Nothing is drawn in between.
    if (asked.stored) take(asked.stored)
    await follow(asked, take, fail)
  }

  if (follows) {
    watch(follows, () => {
      data.value = undefined
      failed.value = undefined
      void reload()
    })
  }
  whenOnlineAgain(() => failed.value && reload())
  if (getCurrentScope()) onScopeDispose(() => latest++)
  void reload()
  return { data, busy, failed, reload }
}
