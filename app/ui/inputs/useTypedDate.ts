import { toDate, toSeconds } from '@/core/time/dateTexts.ts'
import { ref, shallowRef, watch, type Ref } from 'vue'

/**
 * The text of a field for a date or a time, and the unix seconds that it stands for. A text that can't be read makes
 * them NaN, and stays in sight to be mended.
 */
export function useTypedDate(
  value: Ref<number | null>,
  write: (date: Date | undefined) => string,
  /** `former` is what stood there before, for the part that the text doesn't tell. */
  read: (text: string, former: Date | undefined) => Date | undefined,
) {
  const text = ref('')
  const isWrong = ref(false)
  const date = shallowRef<Date>()

  function show() {
    date.value = toDate(value.value)
    text.value = write(date.value)
    isWrong.value = false
  }
  watch([value, () => write(date.value)], () => Number.isNaN(value.value) || show(), { immediate: true })

  function take(typed: string) {
    const next = typed.trim() ? read(typed, date.value) : undefined
    isWrong.value = Boolean(typed.trim()) && !next
    value.value = next ? toSeconds(next) : isWrong.value ? Number.NaN : null
    // Another way to write the same leaves the value as it was.
    if (!isWrong.value) show()
  }
  /** What was typed counts when the field is left. */
  const leave = () => (!isWrong.value && text.value.trim() === write(date.value)) || take(text.value)

  return { text, date, isWrong, take, leave }
}
