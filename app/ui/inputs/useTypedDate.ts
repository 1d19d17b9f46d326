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

  /** Shows the value in the usual format. */
  function showValue() {
    date.value = toDate(value.value)
    text.value = write(date.value)
    isWrong.value = false
  }
  // The format may change, too.
  watch(
    [value, () => write(date.value)],
    () => {
      if (!Number.isNaN(value.value)) showValue()
    },
    { immediate: true },
  )

  /** Parses a text and applies the date. An empty text clears the field. */
  function take(typedText: string) {
    if (!typedText.trim()) {
      value.value = null
      showValue()
      return
    }
    const newDate = read(typedText, date.value)
    if (!newDate) {
      isWrong.value = true
      value.value = Number.NaN
      return
    }
    value.value = toSeconds(newDate)
    // Format the text again: if it is just another way to write the same date, the watcher above doesn't run.
    showValue()
  }
  /** Called when the user leaves the field: parses the text, unless it hasn't changed. */
  function leave() {
    const isUnchanged = !isWrong.value && text.value.trim() === write(date.value)
    if (!isUnchanged) take(text.value)
  }

  return { text, date, isWrong, take, leave }
}
