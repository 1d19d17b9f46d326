import type { PushTimer } from '../../../api/account/account.ts'
import { areaInfo, findEntryType } from '../../../api/org/entryTypes.ts'
import { readOptions, type PushOptions } from '../../core/accounts/userOptions.ts'
import type { Database } from '../../core/data/database.ts'
import { weekdayOf, type LocalTime } from '../../core/time/localTime.ts'
import { secondsPerHour } from '../../core/time/time.ts'
import type { Entry } from '../../entries/entry.ts'

const everyDay = Object.fromEntries([1, 2, 3, 4, 5, 6, 7].map(day => [day, true]))

export function readPushOptions(db: Database, userID: number): Required<PushOptions> {
  const defaults = {
    switch: true,
    vibration: true,
    sound: true,
    iconCounter: true,
    muteQuorls: [],
    off: [],
    timer: { start: 0, end: 24, weekdays: everyDay },
  }
  return { ...defaults, ...readOptions(db, userID).push }
}

/**
 * Whether the user wants push messages at this time. If the interval ends after midnight, those hours belong to the day
 * on which it begins, so that a night shift has one weekday.
 */
export function isInHours({ start, end, weekdays }: PushTimer, { day, seconds }: LocalTime): boolean {
  const hour = seconds / secondsPerHour
  const isOn = (date: number) => Boolean(weekdays[weekdayOf(date)])
  if (start < end) return isOn(day) && hour >= start && hour < end
  const isBeforeMidnight = isOn(day) && hour >= start
  const isAfterMidnight = isOn(day - 1) && hour < end
  return isBeforeMidnight || isAfterMidnight
}

/** Returns the type under which users switch the notifications of an entry on and off. */
export function notificationKindOf({ itemType, notificationType }: Pick<Entry, 'itemType' | 'notificationType'>) {
  const area = findEntryType(notificationType ?? itemType)?.area ?? 'tool'
  return areaInfo(area).notificationType
}

/** Whether the user wants a push message about this entry now. */
export function wantsPush(options: Required<PushOptions>, entry: Entry, now: LocalTime): boolean {
  if (!options.switch) return false
  const kind = notificationKindOf(entry)
  if (kind && options.off.includes(kind)) return false
  const isMutedHotel = options.muteQuorls.some(quorlID => Number(quorlID) === entry.quorlID)
  return !isMutedHotel && isInHours(options.timer, now)
}
