import { toDate, toSeconds } from '@/core/time/dateTexts.ts'
import { ref, shallowRef, watch, type Ref } from 'vue'

/**
 * The text of a date or time field, and the Unix seconds that it stands for. If the text can't be parsed, the value is
 * NaN, and the text stays so that it can be corrected.
 */
export function useTypedDate(
  value: Ref<number | null>,
  write: (date: Date | undefined) => string,
  /** The previous date provides what the text doesn't contain. */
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
    // If the text is just another way to write the same date, the watcher above doesn't run.
    if (!isWrong.value) show()
  }
  /** The text is parsed when the user leaves the field. */
  const leave = () => (!isWrong.value && text.value.trim() === write(date.value)) || take(text.value)

  return { text, date, isWrong, take, leave }
}
