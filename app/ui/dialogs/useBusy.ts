import { ref } from 'vue'
import { errorHandler } from './errorHandler.ts'

/**
 * Runs one change at a time: `busy` is true until it has ended, and a second tap has no effect. `showError` is called
 * with the error if the change fails. By default, a dialog shows it.
 */
export function useBusy(showError: (failure: unknown) => unknown = errorHandler.errorMessage) {
  const busy = ref(false)

  async function run(change: () => unknown) {
    if (busy.value) return
    busy.value = true
    try {
      await change()
    } catch (failure) {
      void showError(failure)
    } finally {
      busy.value = false
    }
  }
  return { busy, run }
}
