import type { RepeatDay } from '@api/tasks/taskEditing.ts'

/** An occurrence that can be selected. */
export interface OfferedDay extends Pick<RepeatDay, 'startDayID' | 'statusType'> {
  /** Midnight on this device. */
  d: Date
  selected: boolean
  hidden: boolean
}

/** Options that hide some occurrences of a series, so that nobody deletes them by mistake. */
export interface RepeatSettings {
  ignoreFuture: boolean
  ignoreDone: boolean
  ignoreToday: boolean
  ignoreProcess: boolean
  selectAll: boolean
}

export const defaultSettings = (): RepeatSettings => ({
  ignoreFuture: false,
  ignoreDone: true,
  ignoreToday: true,
  ignoreProcess: true,
  selectAll: false,
})

export const offeredDay = ({ d, startDayID, statusType }: RepeatDay): OfferedDay => ({
  d: new Date(`${d} 00:00:00`),
  startDayID,
  statusType,
  selected: false,
  hidden: false,
})

/**
 * Whether the settings hide an occurrence. If several settings apply, the first one below decides. Past occurrences that
 * were neither begun nor done are always visible.
 */
function isHidden({ d, statusType }: OfferedDay, settings: RepeatSettings, now: Date): boolean {
  const startOfToday = new Date(now).setHours(0, 0, 0, 0)
  if (statusType === 'inProcess') return settings.ignoreProcess
  if (d.getTime() === startOfToday) return settings.ignoreToday
  if (statusType === 'done') return settings.ignoreDone
  return d > now && settings.ignoreFuture
}

/**
 * Applies changed settings to the list of occurrences. Hidden occurrences are never selected. `selectAll` only has an
 * effect when it has changed.
 */
export const withRepeatSettings = (
  days: OfferedDay[],
  settings: RepeatSettings,
  previous: RepeatSettings = settings,
  now = new Date(),
): OfferedDay[] =>
  days.map(day => {
    const hidden = isHidden(day, settings, now)
    const selected = settings.selectAll === previous.selectAll ? day.selected : settings.selectAll
    return { ...day, hidden, selected: selected && !hidden }
  })
