import type { CompletionStatisticRow, Grouping } from '../../../api/tasks/checklistStatistic.ts'
import type { RepeatRule } from '../../../api/time/repeats.ts'
import { dateOf, dayOf, weekOf, formatDay, type Day } from '../../core/time/localTime.ts'

/** How many items of an occurrence's checklist were answered, and with which state. */
export interface AnsweredDay extends Pick<CompletionStatisticRow, 'questCount' | 'states'> {
  taskID: number
  dayID: number
  /** The date in the hotel's time zone. */
  date: Day
}

interface Group {
  name: string
  first: Day
  last: Day
}

/** Returns the group for a number of consecutive months. */
const months = (name: string, year: number, month: number, count: number): Group => ({
  name,
  first: dayOf({ year, month, dayOfMonth: 1 }),
  last: dayOf({ year, month: month + count, dayOfMonth: 1 }) - 1,
})

const groupOf: Record<Grouping, (day: Day) => Group> = {
  daily: day => ({ name: formatDay(day), first: day, last: day }),
  weekly(day) {
    const { week, year, monday } = weekOf(day)
    return { name: `${week}-${year}`, first: monday, last: monday + 6 }
  },
  monthly(day) {
    const { year, month } = dateOf(day)
    return months(`${month}-${year}`, year, month, 1)
  },
  quarterly(day) {
    const { year, month } = dateOf(day)
    const quarter = Math.ceil(month / 3)
    return months(`quarter-${quarter}-${year}`, year, quarter * 3 - 2, 3)
  },
  annual(day) {
    const { year } = dateOf(day)
    return months(String(year), year, 1, 12)
  },
}

/** Returns the default grouping: as often as the task repeats, or daily if it doesn't. */
export function groupingOf(type: RepeatRule['type']): Grouping {
  if (type === 'noRepeat') return 'daily'
  return type === 'monthCount' ? 'monthly' : type
}

/** Returns one row for each day, week or other period that has checklists, the latest first. */
export function completionRows(days: AnsweredDay[], grouping: Grouping): CompletionStatisticRow[] {
  const rows = new Map<string, CompletionStatisticRow>()
  for (const { taskID, dayID, date, questCount, states } of days.toSorted((a, b) => b.date - a.date)) {
    const { name, first, last } = groupOf[grouping](date)
    const row = rows.get(name)
    if (!row) {
      rows.set(name, {
        dateGroup: name,
        questCount,
        states: { ...states },
        startDate: formatDay(first),
        endDate: formatDay(last),
        ...(grouping === 'daily' && { taskID, dayID }),
      })
      continue
    }
    row.questCount += questCount
    for (const state of ['done', 'skipped', 'problem', 'process'] as const) row.states[state] += states[state]
    // There are several tasks on this day, so the row can't link to one.
    delete row.taskID
    delete row.dayID
  }
  return [...rows.values()]
}
