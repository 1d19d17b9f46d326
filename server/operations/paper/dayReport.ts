import type { Id } from '../../../api/common.ts'
import type { PdfRequest } from '../../../api/pdf.ts'
import type { WorkTimeEntry } from '../../../api/works/records.ts'
import { isFinished } from '../../../api/works/steps.ts'
import type { FastifyInstance } from 'fastify'
import type { TableCell } from 'pdfmake/interfaces.js'
import { setImmediate } from 'node:timers/promises'
import { sessionOf } from '../../core/access.ts'
import { inPieces, makeAside } from '../../core/aside.ts'
import { namesOf } from '../../core/names.ts'
import { timezoneOf } from '../../core/people.ts'
import { periodOf } from '../../core/period.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, record, text } from '../../core/schemas.ts'
import { textsFor } from '../../core/texts.ts'
import { unixNow } from '../../core/time.ts'
import { edges, pageOf, pdfOption, sendPdf } from '../../entries/pdfPage.ts'
import { requireDay } from '../days.ts'
import { dayText } from '../records.ts'
import { requireWorks } from '../setup.ts'
import { minutesOf, worksBetween, type ReportedWork } from './doneWork.ts'

const longest = 366

const sum = (numbers: (number | null)[]) => numbers.reduce<number>((all, one) => all + (one ?? 0), 0)
const hours = (minutes: number) => `${Math.floor(minutes / 60)}:${String(Math.round(minutes % 60)).padStart(2, '0')}`

/** Who has done how much on each day, and how long it took. */
export function dayReport(app: FastifyInstance) {
  const { db } = app

  app.post<{ Querystring: { startDate: string; endDate: string; quorlID: Id }; Body: PdfRequest }>(
    '/housekeeping/workDayReportPdf',
    {
      schema: {
        querystring: record({ startDate: text(10), endDate: text(10), quorlID: id }),
        body: record({ pdfOption }, edges),
      },
    },
    async (request, reply) => {
      const { startDate, endDate } = request.query
      const quorlID = requireWorks(request, request.query.quorlID, 'housekeeping', 'all')
      const [from, to] = [requireDay(startDate), requireDay(endDate)]
      if (to < from || to - from > longest) throw new Refusal(400, 'Please choose at most a year')
      const reader = sessionOf(request).userID
      const timezone = timezoneOf(db, reader)
      const texts = textsFor(db, reader)
      const { t } = texts

      const timesOf = (day: string) => {
        const { start, end } = periodOf(timezone, { periodStart: day, periodEnd: day })
        const times = db.all<WorkTimeEntry & { userID: number }>(
          `SELECT workTimes.type, workTimes.userID, startTime, coalesce(endTime, ?4) AS endTime
           FROM workTimes JOIN memberships USING (userID) WHERE quorlID = ?1 AND startTime >= ?2 AND startTime < ?3`,
          quorlID,
          start!,
          end!,
          Math.min(unixNow(), end!),
        )
        return (userID: number, type: WorkTimeEntry['type']) =>
          sum(times.map(one => (one.userID === userID && one.type === type ? (one.endTime! - one.startTime) / 60 : 0)))
      }

      const days: { day: number; people: Map<number, ReportedWork[]> }[] = []
      for (const works of worksBetween(db, quorlID, 'housekeeping', from, to)) {
        days.push({
          day: works[0]!.day,
          people: Map.groupBy(
            works.filter(({ userID }) => userID),
            one => one.userID!,
          ),
        })
        await setImmediate()
      }
      const people = [...new Set(days.flatMap(({ people }) => [...people.keys()]))]
      const names = namesOf(db, { people }, texts, timezone)

      const rows = days.flatMap(({ day, people }): TableCell[][] => {
        const timeOf = timesOf(dayText(day))
        return [...people].map(([userID, works], at) => {
          const done = works.filter(({ workStatus }) => isFinished(workStatus))
          const times = done.map(minutesOf).filter(one => one !== null)
          return [
            at ? '' : dayText(day),
            names.person(userID),
            `${done.length} / ${works.length}`,
            String(sum(done.map(({ credits }) => credits))),
            times.length ? String(Math.round(sum(times) / times.length)) : '',
            hours(timeOf(userID, 'work')),
            hours(timeOf(userID, 'pause')),
          ]
        })
      })
      const title = `${t('Work day report', 'housekeeping')} ${startDate === endDate ? startDate : `${startDate} – ${endDate}`}`
      const page = {
        ...pageOf(request.body, title, names),
        head: [
          t('Day', 'tasks'),
          t('Name', 'user'),
          t('Done', 'housekeeping'),
          t('Credits', 'housekeeping'),
          t('Minutes a room', 'housekeeping'),
          t('Work time', 'housekeeping'),
          t('Breaks', 'housekeeping'),
        ],
        widths: ['auto', '*', 'auto', 'auto', 'auto', 'auto', 'auto'],
      }
      return sendPdf(reply, title, await makeAside('makeListPdf', page, inPieces(rows, 200)))
    },
  )
}
