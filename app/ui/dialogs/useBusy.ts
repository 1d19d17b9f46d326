import { ref } from 'vue'
import { errorHandler } from './errorHandler.ts'

/**
 * One change at a time: until it has ended, `busy` is set and a second tap does nothing. `tell` hears why one failed;
 * without it a dialog says so.
 */
export function useBusy(tell: (failure: unknown) => unknown = errorHandler.errorMessage) {
  const busy = ref(false)

  async function run(change: () => unknown) {
    if (busy.value) return
    busy.value = true
    try {
      await change()
    } catch (failure) {
      void tell(failure)
    } finally {
      busy.value = false
    }
  }
  return { busy, run }
}
