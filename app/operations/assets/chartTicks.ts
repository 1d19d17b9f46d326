export const timeUnits = ['hour', 'day', 'week', 'month', 'quarter', 'year'] as const
export type TimeUnit = (typeof timeUnits)[number]

/** Returns the start of the hour, day or other unit that is `steps` units after the one with `date`. */
function startOf(date: Date, unit: TimeUnit, steps: number): Date {
  const year = date.getFullYear()
  const month = date.getMonth()
  const day = date.getDate()
  // `Date` accepts numbers beyond the end of a month or year: 32 January is 1 February.
  switch (unit) {
    case 'hour':
      return new Date(year, month, day, date.getHours() + steps)
    case 'day':
      return new Date(year, month, day + steps)
    case 'week': {
      const daysSinceMonday = (date.getDay() + 6) % 7
      return new Date(year, month, day - daysSinceMonday + 7 * steps)
    }
    case 'month':
      return new Date(year, month + steps, 1)
    case 'quarter': {
      const firstMonth = month - (month % 3)
      return new Date(year, firstMonth + 3 * steps, 1)
    }
    case 'year':
      return new Date(year + steps, 0, 1)
  }
}

/** Average length of each unit in seconds. */
const lengths: Record<TimeUnit, number> = {
  hour: 3600,
  day: 86_400,
  week: 604_800,
  month: 2_629_800,
  quarter: 7_889_400,
  year: 31_557_600,
}

/**
 * Returns evenly spaced times for the ticks of a chart, each at the start of an hour, a day and so on. At most
 * `maxTicks`, in Unix seconds.
 */
export function ticksOf(start: number, end: number, unit: TimeUnit, maxTicks: number): number[] {
  const unitsPerTick = Math.max(1, Math.ceil((end - start) / lengths[unit] / maxTicks))
  const ticks: number[] = []
  for (let steps = 1; ticks.length < maxTicks; steps += unitsPerTick) {
    const tick = startOf(new Date(start * 1000), unit, steps).getTime() / 1000
    if (tick > end) break
    ticks.push(tick)
  }
  if (ticks.length) return ticks
  // The axis needs at least one date, and some weeks may contain no first of a month. Use smaller units then.
  const smallerUnit = timeUnits[timeUnits.indexOf(unit) - 1]
  return smallerUnit ? ticksOf(start, end, smallerUnit, maxTicks) : ticks
}
