import type { Id } from '../../../api/common.ts'
import type { WorkTimeEntry } from '../../../api/operations/works/records.ts'
import { isFinished } from '../../../api/operations/works/steps.ts'
import { namesOf } from '../../core/org/names.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { idSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { unixNow } from '../../core/time/time.ts'
import type { PdfReport } from '../../entries/reports/report.ts'
import { daysText, requireDays, requirePeriod } from '../requestedDays.ts'
import { requireWorkAccess } from '../works/openWork.ts'
import { dayText } from '../works/records.ts'
import { minutesOf, worksBetween } from './pastWorks.ts'

const sum = (numbers: (number | null)[]) => numbers.reduce<number>((all, number) => all + (number ?? 0), 0)
const hours = (minutes: number) => `${Math.floor(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}`

/** PDF report with the finished works of each user per day, and the time that they took. */
export const dayReport: PdfReport<{ startDate: string; endDate: string; quorlID: Id }> = {
  type: 'workDayReportPDF',
  caption: ({ t }) => t('Work day report', 'housekeeping'),
  group: 'housekeeping',
  accessedType: 'housekeeping',
  asked: objectSchema({ startDate: stringSchema(10), endDate: stringSchema(10), quorlID: idSchema }),
  content(reader, { startDate, endDate, ...asked }) {
    const { texts, timezone } = reader
    const { db } = reader.server
    const { t } = texts
    const quorlID = requireWorkAccess(reader, asked.quorlID, 'housekeeping', 'all')
    const days = requireDays(startDate, endDate, 1)

    const timesOf = (day: string) => {
      const [start, end] = requirePeriod(timezoneOfQuorl(db, quorlID), { fromDate: day, toDate: day })
      const times = db.all<WorkTimeEntry & { userID: number; isForgotten: 0 | 1 }>(
        `SELECT workTimes.type, workTimes.userID, startTime, coalesce(endTime, ?4) AS endTime, isForgotten
         FROM workTimes JOIN memberships USING (userID) WHERE quorlID = ?1 AND startTime >= ?2 AND startTime < ?3`,
        quorlID,
        start,
        end,
        Math.min(unixNow(), end),
      )
      return (userID: number, type: WorkTimeEntry['type']) => {
        const userTimes = times.filter(one => one.userID === userID && one.type === type)
        const time = hours(Math.round(sum(userTimes.map(one => one.endTime! - one.startTime)) / 60))
        return userTimes.some(one => one.isForgotten) ? t('%time, not ended', 'housekeeping', { '%time': time }) : time
      }
    }

    const { compare } = new Intl.Collator(texts.locale)
    const number = new Intl.NumberFormat(texts.locale)
    async function* rows() {
      for await (const { day, works } of worksBetween(db, quorlID, 'housekeeping', ...days)) {
        const people = Map.groupBy(works, ({ userID }) => userID ?? 0)
        people.delete(0)
        const names = namesOf(db, { people: [...people.keys()] }, texts, timezone)
        const timeOf = timesOf(dayText(day))
        const byName = [...people].sort(([a], [b]) => compare(names.person(a), names.person(b)))
        yield byName.map(([userID, userWorks], at) => {
          const done = userWorks.filter(({ workStatus }) => isFinished(workStatus))
          // Closed rooms don't count.
          const closed = userWorks.filter(({ workStatus }) => workStatus === 'inactive')
          const times = done.map(minutesOf).filter(one => one !== null)
          return [
            at ? '' : dayText(day),
            names.person(userID),
            `${done.length} / ${userWorks.length - closed.length}`,
            number.format(sum(done.map(({ credits }) => credits))),
            times.length ? String(Math.round(sum(times) / times.length)) : '',
            timeOf(userID, 'work'),
            timeOf(userID, 'pause'),
          ]
        })
      }
    }
    return {
      title: `${t('Work day report', 'housekeeping')} ${daysText(texts, ...days)}`,
      head: [
        t('Day', 'tasks'),
        t('Name', 'members'),
        t('Done', 'housekeeping'),
        t('Credits', 'housekeeping'),
        t('Minutes a room', 'housekeeping'),
        t('Work time', 'housekeeping'),
        t('Breaks', 'housekeeping'),
      ],
      widths: ['auto', '*', 'auto', 'auto', 'auto', 'auto', 'auto'],
      rows: rows(),
    }
  },
}
