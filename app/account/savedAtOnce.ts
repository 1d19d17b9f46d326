import { errorHandler } from '@/ui/errorHandler.ts'
import type { Answer } from '@api/common.ts'
import type { Ref } from 'vue'

/**
 * Changes a setting that has no "Save": it shows the new value at once and sends it. When that can't be saved, it goes
 * back to what was saved last, and the person is told. Of several quick changes the last one counts.
 */
export function savedAtOnce<T>(value: Ref<T>, save: (value: T) => Promise<Answer>) {
  let saved: T
  /** What a component shows follows a moment later. */
  let wanted: T
  let isSaving = false

  async function send() {
    for (let sent = saved; sent !== wanted; saved = sent) {
      sent = wanted
      const answer = await save(sent)
      if (answer.success === false) throw answer
    }
  }

  return async (next: T) => {
    if (!isSaving) saved = value.value
    value.value = wanted = next
    if (isSaving) return
    isSaving = true
    await send().catch(failure => {
      value.value = saved
      void errorHandler.errorMessage(failure)
    })
    isSaving = false
  }
}
