import { afterPaint } from '@/core/afterPaint.ts'
import { shallowRef, watch, type ShallowRef } from 'vue'

/** Follows a value once its first effects are drawn: for the part of a screen that may come a moment later. */
export function usePainted<T>(value: () => T): Readonly<ShallowRef<T>> {
  const followed = shallowRef(value())
  watch(value, async () => {
    await afterPaint()
    followed.value = value()
  })
  return followed
}
