import { toDate, toSeconds } from '@/core/time/dateTexts.ts'
import { ref, shallowRef, watch, type Ref } from 'vue'

/**
 * State of a date or time field: the typed text, and the Unix seconds that it stands for. If the text can't be parsed,
 * the value is NaN, and the text stays so that the user can correct it.
 */
export function useTypedDate(
  value: Ref<number | null>,
  write: (date: Date | undefined) => string,
  /** Parses the text. What it doesn't contain, such as the year, is taken from the previous date. */
  read: (text: string, previous: Date | undefined) => Date | undefined,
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
    // Format the text again: if it is just another way to write the same date, the watcher above doesn't run.
    if (!isWrong.value) show()
  }
  /** Called when the user leaves the field: parses the text, unless it hasn't changed. */
  const leave = () => (!isWrong.value && text.value.trim() === write(date.value)) || take(text.value)

  return { text, date, isWrong, take, leave }
}
