export const timeUnits = ['hour', 'day', 'week', 'month', 'quarter', 'year'] as const
export type TimeUnit = (typeof timeUnits)[number]

/** Returns the start of the hour, day or other unit that is `steps` units after the one at `time`. In Unix seconds. */
function startOf(time: number, unit: TimeUnit, steps: number): number {
  const date = new Date(time * 1000)
  const [year, month, day] = [date.getFullYear(), date.getMonth(), date.getDate()]
  const starts: Record<TimeUnit, () => Date> = {
    hour: () => new Date(year, month, day, date.getHours() + steps),
    day: () => new Date(year, month, day + steps),
    week: () => new Date(year, month, day - ((date.getDay() + 6) % 7) + 7 * steps),
    month: () => new Date(year, month + steps, 1),
    quarter: () => new Date(year, month - (month % 3) + 3 * steps, 1),
    year: () => new Date(year + steps, 0, 1),
  }
  return starts[unit]().getTime() / 1000
}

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
  const step = Math.max(1, Math.ceil((end - start) / lengths[unit] / maxTicks))
  const ticks: number[] = []
  for (let at = 1; ticks.length < maxTicks; at += step) {
    const tick = startOf(start, unit, at)
    if (tick > end) break
    ticks.push(tick)
  }
  // The axis needs at least one date, and some weeks may contain no first of a month. Use smaller units then.
  const smaller = timeUnits[timeUnits.indexOf(unit) - 1]
  return ticks.length || !smaller ? ticks : ticksOf(start, end, smaller, maxTicks)
}
