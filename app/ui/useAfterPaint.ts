import { afterPaint } from '@/core/afterPaint.ts'
import { shallowRef, watch, type ShallowRef } from 'vue'

/**
 * Returns a copy of `value` that updates one paint later, so that less urgent parts of the page don't delay the rest.
 */
export function useAfterPaint<T>(value: () => T): Readonly<ShallowRef<T>> {
  const followed = shallowRef(value())
  watch(value, async () => {
    await afterPaint()
    followed.value = value()
  })
  return followed
}
