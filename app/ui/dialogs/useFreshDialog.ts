import { onScopeDispose } from 'vue'
import type { DialogHandle } from './dialogs.ts'
import { useBusy } from './useBusy.ts'

/**
 * Loads the latest data and opens a dialog with it, since its form sends back everything that it started with. No
 * dialog opens if `open` finds that the data no longer exists, or if the user has left the page in the meantime.
 * `ended` is always called afterwards.
 */
export function useFreshDialog(ended: () => unknown) {
  const { busy, run } = useBusy()
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  const openFresh = <Fresh>(
    read: () => PromiseLike<Fresh>,
    open: (fresh: Fresh) => DialogHandle<unknown> | undefined,
  ) =>
    run(async () => {
      const latestData = await read()
      if (isLeft) return
      void Promise.resolve(open(latestData)?.result)
        .catch(() => undefined)
        .then(ended)
    })
  return { busy, openFresh }
}
