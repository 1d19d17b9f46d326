import { onScopeDispose } from 'vue'
import type { DialogHandle } from './dialogs.ts'
import { useBusy } from './useBusy.ts'

/**
 * Loads the latest data and opens a dialog with it, since its form sends back everything that it started with. No
 * dialog opens if `open` finds that the data no longer exists, or if the user has left the page in the meantime.
 * `onEnd` is always called afterwards.
 */
export function useFreshDialog(onEnd: () => unknown) {
  const { busy, run } = useBusy()
  let isLeft = false
  onScopeDispose(() => (isLeft = true))

  const openFresh = <Data>(
    load: () => PromiseLike<Data>,
    open: (latestData: Data) => DialogHandle<unknown> | undefined,
  ) =>
    run(async () => {
      const latestData = await load()
      if (isLeft) return
      const dialog = open(latestData)
      // Don't wait for the dialog: `busy` only includes the loading.
      void Promise.resolve(dialog?.result)
        .catch(() => undefined)
        .then(onEnd)
    })
  return { busy, openFresh }
}
