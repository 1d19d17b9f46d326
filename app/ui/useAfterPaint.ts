import { afterPaint } from '@/core/afterPaint.ts'
import { shallowRef, watch, type ShallowRef } from 'vue'

/**
 * Follows a value once its first effects have been painted. For a part of a page that may be updated slightly later.
 */
export function useAfterPaint<T>(value: () => T): Readonly<ShallowRef<T>> {
  const followed = shallowRef(value())
  watch(value, async () => {
    await afterPaint()
    followed.value = value()
  })
  return followed
}
