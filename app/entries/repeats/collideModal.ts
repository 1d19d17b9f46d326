import { dateToDay } from '@/core/time/dates.ts'
import { getDateText, getDateTimeText, getTimeText } from '@/core/time/dateTexts.ts'
import { timeZoneText, inDifferentTimezone } from '@/core/timeZones/timeZones.ts'
import { lang } from '@/i18n/lang.ts'
import { confirmModal } from '@/ui/dialogs/confirmModal.ts'
import type { TaskEditAnswer } from '@api/tasks/taskEditing.ts'

type Collision = NonNullable<TaskEditAnswer['errorInfo']>
type Appointment = Collision['appointment1']

/** Converts Unix seconds to a local date. All-day appointments are stored as midnight UTC. */
function dateOf(seconds: number, isAllDay: boolean): Date {
  const date = new Date(seconds * 1000)
  return isAllDay ? new Date(date.getUTCFullYear(), date.getUTCMonth(), date.getUTCDate()) : date
}

/**
 * Returns date and time of an appointment, such as "Mon 28.12.2026 09:00 - 09:30". If start and end are the same, it
 * takes the whole day.
 */
export function rangeText({ start, end }: Pick<Appointment, 'start' | 'end'>): string {
  const isAllDay = start === end
  const [from, to] = [dateOf(start, isAllDay), dateOf(end, isAllDay)]
  const day = (date: Date) => `${lang.dayShort(date.getDay())} ${getDateText(date)}`
  if (isAllDay) return lang.list([day(from), lang.t('all-day', 'calendar')])
  const last = dateToDay(from) === dateToDay(to) ? getTimeText(to) : `${day(to)} ${getTimeText(to)}`
  const zone = inDifferentTimezone() ? ` ${timeZoneText(from)}` : ''
  return `${day(from)} ${getTimeText(from)} - ${last}${zone}`
}

/** Shows which two occurrences of a series fall on the same date. */
export const tmCollideModal = {
  /** `onlyStart` is for tasks, which have a deadline, but no end. */
  open({ appointment1, appointment2 }: Collision, onlyStart = false): Promise<void> {
    return confirmModal.showMessage({
      headline: lang.t('Colliding repeats', 'admin'),
      description: [
        { content: lang.t('Two appointments of repeat are on the same date.', 'tasks'), bold: true },
        ...[appointment1, appointment2].map(one => ({
          content: `${one.name} (${onlyStart ? getDateTimeText(one.start) : rangeText(one)})`,
        })),
      ],
    })
  },
}
