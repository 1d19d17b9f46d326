import { onScopeDispose } from 'vue'
import type { DialogHandle } from './dialogs.ts'
import { useBusy } from './useBusy.ts'

/**
 * Opens a dialog with what holds now, since its form sends back all that it begins with; none where `open` finds that it
 * is gone, or when somebody has left the screen meanwhile. `ended` runs afterwards, whichever way it went.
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
      const fresh = await read()
      if (isLeft) return
      void Promise.resolve(open(fresh)?.result)
        .catch(() => undefined)
        .then(ended)
    })
  return { busy, openFresh }
}
