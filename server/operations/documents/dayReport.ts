import type { Id } from '../../../api/common.ts'
import type { Day } from '../../../api/time/days.ts'
import type { WorkTimeEntry } from '../../../api/operations/works/records.ts'
import { isFinished } from '../../../api/operations/works/steps.ts'
import type { Database } from '../../core/data/database.ts'
import type { Texts } from '../../core/texts.ts'
import { createFormatter } from '../../core/org/formatter.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { idSchema, objectSchema, stringSchema } from '../../core/requests/schemas.ts'
import { unixNow } from '../../core/time/time.ts'
import type { PdfReport, ReportContext } from '../../entries/reports/report.ts'
import { dateFormats } from '../../entries/reports/renderReport.ts'
import { daysText, requireDays, requirePeriod } from '../requestedDays.ts'
import { requireWorkAccess } from '../works/openWork.ts'
import { dayText } from '../works/records.ts'
import { minutesOf, worksBetween, type ReportedWork } from './pastWorks.ts'

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)

/** PDF report with the finished works of each user per day, and the time that they took. */
export const dayReport: PdfReport<{ startDate: string; endDate: string; quorlID: Id }> = {
  type: 'workDayReportPDF',
  caption: ({ t }) => t('Work day report', 'housekeeping'),
  group: 'housekeeping',
  rightModule: 'housekeeping',
  parameterSchema: objectSchema({ startDate: stringSchema(10), endDate: stringSchema(10), quorlID: idSchema }),
  content(reader, { startDate, endDate, quorlID: requestedQuorlID }) {
    const { texts } = reader
    const { t } = texts
    const quorlID = requireWorkAccess(reader, requestedQuorlID, 'housekeeping', 'readAll')
    const [firstDay, lastDay] = requireDays(startDate, endDate, 1)
    return {
      title: `${t('Work day report', 'housekeeping')} ${daysText(texts, firstDay, lastDay)}`,
      head: [
        t('Day', 'tasks'),
        t('Name', 'members'),
        t('Done', 'housekeeping'),
        t('Credits', 'housekeeping'),
        t('Minutes per room', 'housekeeping'),
        t('Work time', 'housekeeping'),
        t('Breaks', 'housekeeping'),
      ],
      widths: ['auto', '*', 'auto', 'auto', 'auto', 'auto', 'auto'],
      rows: loadRows(reader, quorlID, firstDay, lastDay),
    }
  },
}

/** Loads the rows of the report, one day at a time. Each day has one row for each user, sorted by name. */
async function* loadRows({ server, texts, timezone }: ReportContext, quorlID: number, firstDay: Day, lastDay: Day) {
  const { db } = server
  const { compare } = new Intl.Collator(texts.locale)
  const numberFormat = new Intl.NumberFormat(texts.locale)
  const dates = dateFormats(db, quorlID)
  for await (const { day, works } of worksBetween(db, quorlID, 'housekeeping', firstDay, lastDay)) {
    const worksByUser = Map.groupBy(works, ({ userID }) => userID ?? 0)
    // Unassigned works aren't part of the report.
    worksByUser.delete(0)
    const formatter = createFormatter(db, { people: [...worksByUser.keys()] }, texts, timezone)
    const workTimes = loadWorkTimes(db, quorlID, dayText(day))
    const userIDs = [...worksByUser.keys()].sort((a, b) => compare(formatter.person(a), formatter.person(b)))

    yield userIDs.map((userID, index) => {
      const userTimes = workTimes.filter(time => time.userID === userID)
      return [
        // Only the first row of a day has its date.
        index === 0 ? dates.day(day) : '',
        formatter.person(userID),
        ...resultsOf(worksByUser.get(userID)!, numberFormat),
        totalTime(userTimes, 'work', texts),
        totalTime(userTimes, 'pause', texts),
      ]
    })
  }
}

/** Returns how much of their work a user has done, such as "8 / 10", its credits, and the average minutes for a room. */
function resultsOf(
  userWorks: ReportedWork[],
  numberFormat: Intl.NumberFormat,
): [done: string, credits: string, minutes: string] {
  const doneWorks = userWorks.filter(({ workStatus }) => isFinished(workStatus))
  // Closed rooms don't count.
  const worksToDo = userWorks.filter(({ workStatus }) => workStatus !== 'inactive')
  const credits = sum(doneWorks.map(work => work.credits))
  // The duration of some works is unknown.
  const minutes = doneWorks.map(minutesOf).filter(workMinutes => workMinutes !== null)
  return [
    `${doneWorks.length} / ${worksToDo.length}`,
    numberFormat.format(credits),
    minutes.length ? String(Math.round(sum(minutes) / minutes.length)) : '',
  ]
}

interface WorkTimeRow {
  type: WorkTimeEntry['type']
  userID: number
  startTime: number
  endTime: number
  isForgotten: 0 | 1
}

/** Loads the working times and breaks that began on a day. Those in progress last until now, or until midnight. */
function loadWorkTimes(db: Database, quorlID: number, day: string): WorkTimeRow[] {
  const [start, end] = requirePeriod(timezoneOfQuorl(db, quorlID), { fromDate: day, toDate: day })
  return db.all<WorkTimeRow>(
    `SELECT workTimes.type, workTimes.userID, startTime, coalesce(endTime, ?4) AS endTime, isForgotten
     FROM workTimes JOIN memberships USING (userID) WHERE quorlID = ?1 AND startTime >= ?2 AND startTime < ?3`,
    quorlID,
    start,
    end,
    Math.min(unixNow(), end),
  )
}

/** Returns how long a user worked or had breaks, such as "7:05", and whether the user forgot to end one of these times. */
function totalTime(userTimes: WorkTimeRow[], type: WorkTimeRow['type'], { t }: Texts): string {
  const timesOfType = userTimes.filter(time => time.type === type)
  const seconds = sum(timesOfType.map(({ startTime, endTime }) => endTime - startTime))
  const minutes = Math.round(seconds / 60)
  const time = `${Math.floor(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}`
  const isAnyForgotten = timesOfType.some(({ isForgotten }) => isForgotten)
  return isAnyForgotten ? t('%time, no end time', 'housekeeping', { '%time': time }) : time
}
