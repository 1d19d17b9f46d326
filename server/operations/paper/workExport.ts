import type { Id } from '../../../api/common.ts'
import type { Condition, Flavour, WorkFlag } from '../../../api/works/records.ts'
import type { FastifyInstance } from 'fastify'
import { setImmediate } from 'node:timers/promises'
import { sessionOf } from '../../core/access.ts'
import { makeAside } from '../../core/aside.ts'
import { namesOf } from '../../core/names.ts'
import { timezoneOf } from '../../core/people.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, record, text } from '../../core/schemas.ts'
import { day as secondsOfDay } from '../../core/time.ts'
import type { Cell } from '../../core/spreadsheet.ts'
import { textsFor } from '../../core/texts.ts'
import { requireDay } from '../days.ts'
import { flavour, requireWorks } from '../setup.ts'
import { minutesOf, worksBetween } from './doneWork.ts'
import { wordsOf } from './words.ts'

interface WorkExportRequest {
  selectedQuorl: Id
  /** The period by name; its days come along. */
  duration: string
  fromDate: string
  toDate: string
  group?: string
  basicSettingsType?: Flavour
  format?: 'csv' | 'xlsx'
}

/** Five years of a large hotel. */
const longest = 5 * 366

/** What was done in rooms or with machines, as a table. */
export function workExport(app: FastifyInstance) {
  const { db } = app

  app.post<{ Body: WorkExportRequest }>(
    '/qvStatistic/export',
    {
      schema: {
        body: record(
          { selectedQuorl: id, duration: text(40), fromDate: text(10), toDate: text(10) },
          { group: text(100), basicSettingsType: flavour, format: { enum: ['csv', 'xlsx'] } },
        ),
      },
    },
    async (request, reply) => {
      const { selectedQuorl, fromDate, toDate, group, basicSettingsType, format = 'xlsx' } = request.body
      const flavour = basicSettingsType ?? 'housekeeping'
      const quorlID = requireWorks(request, selectedQuorl, flavour, 'all')
      const [from, to] = [requireDay(fromDate), requireDay(toDate)]
      if (to < from || to - from > longest) throw new Refusal(400, 'Please choose at most five years')
      const { userID } = sessionOf(request)
      const texts = textsFor(db, userID)
      const { t, locale } = texts
      const words = wordsOf(db, quorlID, flavour, texts)
      const asked = new Set(words.routines.flatMap(({ ID, stepGroup }) => (!group || stepGroup === group ? ID : [])))
      const timezone = timezoneOf(db, userID)

      async function* rows() {
        for (const works of worksBetween(db, quorlID, flavour, from, to)) {
          const names = namesOf(db, { people: works.map(one => one.userID ?? 0) }, texts, timezone)
          yield works
            .filter(({ routineID }) => asked.has(routineID))
            .map((work): Cell[] => [
              new Date(work.day * secondsOfDay * 1000),
              work.unit,
              words.routine(work),
              (work.conditions.split(',') as Condition[]).map(words.condition).join(', '),
              words.state({ ...work, flags: work.flags.split(',') as WorkFlag[] }),
              work.userID ? names.person(work.userID) : '',
              names.clock(work.startTime ?? 0),
              names.clock(work.endTime ?? 0),
              minutesOf(work),
              work.credits,
            ])
          await setImmediate()
        }
      }
      const columns = [
        { label: t('Day', 'tasks'), width: 12 },
        { label: t('Room', 'housekeeping'), width: 12 },
        { label: t('Type', 'housekeeping') },
        { label: t('Reservations', 'housekeeping') },
        { label: t('State', 'tasks'), width: 22 },
        { label: t('Name', 'user'), width: 24 },
        { label: t('Start', 'tasks') },
        { label: t('End', 'tasks') },
        { label: t('Minutes', 'housekeeping'), width: 9 },
        { label: t('Credits', 'housekeeping'), width: 9 },
      ]
      const file = await makeAside('makeSheet', { format, locale, columns, asAnswer: true }, rows())
      return reply.type(format === 'csv' ? 'application/json' : 'text/plain').send(file)
    },
  )
}
