import { lang } from '@/i18n/lang.ts'

interface TimeSpan {
  minutes: number
  label: string
}

export const counted = (count: number) => ({ '%number': count })
type StepText = (count: number) => string

/** The usual spans of time that people choose among, from five minutes on. */
export function timeSteps(inMinutes: StepText, inHours: StepText, inDays: StepText, mostDays = 180): TimeSpan[] {
  const spans = (counts: number[], length: number, text: StepText) =>
    counts.map(count => ({ minutes: count * length, label: text(count) }))
  const days = [1, 2, 3, 5, 7, 10, 14, 30, 45, 60, 90, 120, 180].filter(count => count <= mostDays)
  return [...spans([5, 15, 30], 1, inMinutes), ...spans([1, 2, 3, 6, 8, 10], 60, inHours), ...spans(days, 1440, inDays)]
}

/** After so long somebody is told that nothing has happened. */
export const escalationTimes = (): TimeSpan[] =>
  timeSteps(
    count => lang.tn('1 minute', '%number minutes', count, 'tasks', counted(count)),
    count => lang.tn('1 hour', '%number hours', count, 'tasks', counted(count)),
    count => lang.tn('1 day', '%number days', count, 'tasks', counted(count)),
  )

/** As the answers of a form, in which times are texts. */
export const spanChoices = (spans: TimeSpan[]) => spans.map(({ minutes, label }) => ({ value: String(minutes), label }))
