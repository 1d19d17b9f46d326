import type { PushTimer } from '../../../api/account/account.ts'
import { areaInfo, findEntryType } from '../../../api/org/entryTypes.ts'
import { readOptions, type PushOptions } from '../../core/accounts/userOptions.ts'
import type { Database } from '../../core/data/database.ts'
import { weekdayOf, type LocalTime } from '../../core/time/localTime.ts'
import { secondsPerHour } from '../../core/time/time.ts'
import type { Entry } from '../../entries/entry.ts'

const everyDay = Object.fromEntries([1, 2, 3, 4, 5, 6, 7].map(day => [day, true]))

export function readPushOptions(db: Database, userID: number): Required<PushOptions> {
  const defaults = { switch: true, vibration: true, sound: true, iconCounter: true, muteQuorls: [], off: [] }
  return { ...defaults, timer: { start: 0, end: 24, weekdays: everyDay }, ...readOptions(db, userID).push }
}

/**
 * Whether the user wants push messages at this time. If the interval ends after midnight, those hours belong to the day
 * on which it begins, so that a night shift has one weekday.
 */
export function isInHours({ start, end, weekdays }: PushTimer, { day, seconds }: LocalTime): boolean {
  const now = seconds / secondsPerHour
  const isOn = (date: number) => Boolean(weekdays[weekdayOf(date)])
  if (start < end) return isOn(day) && now >= start && now < end
  return (isOn(day) && now >= start) || (isOn(day - 1) && now < end)
}

/** Returns the type under which users switch the notifications of an entry on and off. */
export const notificationKindOf = ({
  itemType,
  notificationType = itemType,
}: Pick<Entry, 'itemType' | 'notificationType'>) =>
  areaInfo(findEntryType(notificationType)?.area ?? 'tool').notificationType

/** Whether the user wants a push message about this entry now. */
export function wantsPush(options: Required<PushOptions>, entry: Entry, now: LocalTime) {
  const kind = notificationKindOf(entry)
  return (
    options.switch &&
    !(kind && options.off.includes(kind)) &&
    !options.muteQuorls.some(quorlID => Number(quorlID) === entry.quorlID) &&
    isInHours(options.timer, now)
  )
}
