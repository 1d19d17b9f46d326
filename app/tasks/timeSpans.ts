import { lang } from '@/i18n/lang.ts'

interface TimeSpan {
  minutes: number
  label: string
}

export const counted = (count: number) => ({ '%number': count })
type StepText = (count: number) => string

/** Returns the usual options for a time span, from five minutes up to `maxDays`. */
export function timeSteps(inMinutes: StepText, inHours: StepText, inDays: StepText, maxDays = 180): TimeSpan[] {
  const spans = (counts: number[], length: number, text: StepText) =>
    counts.map(count => ({ minutes: count * length, label: text(count) }))
  const days = [1, 2, 3, 5, 7, 10, 14, 30, 45, 60, 90, 120, 180].filter(count => count <= maxDays)
  return [...spans([5, 15, 30], 1, inMinutes), ...spans([1, 2, 3, 6, 8, 10], 60, inHours), ...spans(days, 1440, inDays)]
}

/** Time spans after which people are notified that an entry isn't done. */
export const escalationTimes = (): TimeSpan[] =>
  timeSteps(
    count => lang.tn('1 minute', '%number minutes', count, 'tasks', counted(count)),
    count => lang.tn('1 hour', '%number hours', count, 'tasks', counted(count)),
    count => lang.tn('1 day', '%number days', count, 'tasks', counted(count)),
  )

/** Converts time spans to options of a form, whose values are text. */
export const spanChoices = (spans: TimeSpan[]) => spans.map(({ minutes, label }) => ({ value: String(minutes), label }))
