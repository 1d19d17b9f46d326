import type { RepeatDay } from '@api/tasks/taskEditing.ts'

/** A day of a series, offered to be chosen. */
export interface OfferedDay extends Pick<RepeatDay, 'startDayID' | 'statusType'> {
  /** Its midnight here. */
  d: Date
  selected: boolean
  hidden: boolean
}

/** Which days are left out, so that nobody deletes them by mistake. */
export interface RepeatSettings {
  ignoreFuture: boolean
  ignoreDone: boolean
  ignoreToday: boolean
  ignoreProcess: boolean
  selectAll: boolean
}

export const firstSettings = (): RepeatSettings => ({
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

/** Of all that fit a day, the last one decides. What is over and was neither done nor begun always shows. */
function isHidden({ d, statusType }: OfferedDay, settings: RepeatSettings, now: Date): boolean {
  const today = new Date(now).setHours(0, 0, 0, 0)
  const criteria = [
    [d > now, settings.ignoreFuture],
    [statusType === 'done', settings.ignoreDone],
    [d.getTime() === today, settings.ignoreToday],
    [statusType === 'inProcess', settings.ignoreProcess],
  ]
  return criteria.findLast(([fits]) => fits)?.[1] ?? false
}

/** The days after a change of the settings. What is hidden is never selected; `selectAll` counts when it has changed. */
export const withRepeatSettings = (
  days: OfferedDay[],
  settings: RepeatSettings,
  former: RepeatSettings = settings,
  now = new Date(),
): OfferedDay[] =>
  days.map(day => {
    const hidden = isHidden(day, settings, now)
    const selected = settings.selectAll === former.selectAll ? day.selected : settings.selectAll
    return { ...day, hidden, selected: selected && !hidden }
  })
