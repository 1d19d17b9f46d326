/** The first and the last day, each at its midnight. */
export interface Period {
  from: Date
  to: Date
}

/** Weeks run from Monday to Sunday. */
const sinceMonday = (date: Date) => (date.getDay() + 6) % 7

/**
 * The days of a named period: "today", "thisWeek", "lastQuarter", "last7Days", "next30Days", "lastDays_90" and their
 * like. Each holds today, or lies next to the one that does. Nothing for "overall", "custom" and unknown names.
 */
export function periodOf(name: string, today = new Date()): Period | undefined {
  const [year, month, day] = [today.getFullYear(), today.getMonth(), today.getDate()]
  const days = (from: number, to: number) => ({
    from: new Date(year, month, day + from),
    to: new Date(year, month, day + to),
  })
  const months = (first: number, count: number) => ({
    from: new Date(year, first, 1),
    to: new Date(year, first + count, 0),
  })

  if (name === 'today') return days(0, 0)
  if (name === 'yesterday') return days(-1, -1)
  const [, last, next] = /^last(?:Days_(?=\d+$))?(\d+)(?:Days)?$|^next(\d+)Days$/.exec(name) ?? []
  if (last) return days(-Number(last), 0)
  if (next) return days(0, Number(next))

  const [, which, unit] = /^(this|last)(Week|Month|Quarter|Year)$/.exec(name) ?? []
  const back = which === 'last' ? 1 : 0
  if (unit === 'Week') {
    const monday = -sinceMonday(today) - 7 * back
    return days(monday, monday + 6)
  }
  if (unit === 'Month') return months(month - back, 1)
  if (unit === 'Quarter') return months(month - (month % 3) - 3 * back, 3)
  if (unit === 'Year') return months(-12 * back, 12)
}

/** The six weeks in which a month lies, so that every month takes the same room. */
export function monthWeeks(year: number, month: number): Date[][] {
  const first = 1 - sinceMonday(new Date(year, month, 1))
  return Array.from({ length: 6 }, (_, week) =>
    Array.from({ length: 7 }, (_, day) => new Date(year, month, first + 7 * week + day)),
  )
}
