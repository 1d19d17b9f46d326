import type {
  CompareCountAnswer,
  CompareCountRequest,
  Counts,
  EntryDaysRequest,
  HoursAnswer,
} from '../../../api/analytics/entryCharts.ts'
import { stretches, stretchOf, type Stretch } from '../../../api/analytics/stretches.ts'
import type { FastifyInstance } from 'fastify'
import { nextTurn } from '../../core/aside/nextTurn.ts'
import type { Database } from '../../core/data/database.ts'
import { record, time } from '../../core/requests/schemas.ts'
import { askedInSeconds, askedInTexts, ofChart, ofDays } from './asked.ts'
import { cameUp, countEntries, doneSince, wereDone, type Asked } from './countedEntries.ts'
import { clockAt } from './hotelDays.ts'

const countBy = (what: string, from: string) => `SELECT ${what} AS at, count(*) AS count FROM ${from} GROUP BY at`
const dayOf = (time: string) => `${clockAt(time)} / 86400`
const hourOf = (time: string) => `${clockAt(time)} % 86400 / 3600`
const days = {
  created: countBy(dayOf('begins'), cameUp),
  done: countBy(dayOf('begins'), doneSince),
  doneInTimespan: countBy(dayOf('stateTime'), wereDone),
}
const hours = {
  created: countBy(hourOf('begins'), cameUp),
  done: countBy(hourOf('stateTime'), doneSince),
  doneInTimespan: countBy(hourOf('stateTime'), wereDone),
}

async function counts(db: Database, asked: Asked, select: string, nameOf: (at: number) => string): Promise<Counts> {
  // All entries of some years take a tenth of a second.
  await nextTurn()
  const all: Counts = {}
  for (const { at, count } of countEntries<{ at: number; count: number }>(db, asked, select)) {
    const name = nameOf(at)
    all[name] = (all[name] ?? 0) + count
  }
  return all
}

const hourName = (hour: number) => String(hour).padStart(2, '0')

const anyCase = stretches.join('|').replace(/[a-z]/g, letter => `[${letter}${letter.toUpperCase()}]`)

/** What was created and what was done, along the calendar and along the day. */
export function overTime(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/tmStatistic/getCompareCountForDoneTasks',
    {
      schema: {
        body: record<CompareCountRequest>(
          { groupBy: { type: 'string', pattern: `^(${anyCase})$` } },
          { ...ofChart, start: time, end: time, includeDoneInTimespan: { type: 'boolean' } },
        ),
      },
    },
    async (request): Promise<CompareCountAnswer> => {
      const { groupBy, includeDoneInTimespan } = request.body
      const asked = askedInSeconds(request, request.body)
      const nameOf = (day: number) => stretchOf(groupBy.toLowerCase() as Stretch, day)
      return {
        success: true,
        statsCreated: await counts(db, asked, days.created, nameOf),
        statsDone: await counts(db, asked, includeDoneInTimespan ? days.doneInTimespan : days.done, nameOf),
      }
    },
  )

  const schema = { body: record<EntryDaysRequest>({}, ofDays) }
  type Hours = (what: 'created' | 'done') => Promise<Counts>
  const hoursRoute = (path: string, answer: (hoursOf: Hours) => Promise<CompareCountAnswer | HoursAnswer>) =>
    app.post(`/tmStatistic/${path}`, { schema }, async request => {
      const asked = askedInTexts(request, request.body)
      const done = request.body.includeDoneInTimespan ? hours.doneInTimespan : hours.done
      return answer(what => counts(db, asked, what === 'done' ? done : hours.created, hourName))
    })
  hoursRoute('createDoneHoursOfDay', async hoursOf => ({
    success: true,
    statsCreated: await hoursOf('created'),
    statsDone: await hoursOf('done'),
  }))
  hoursRoute('createHoursExport', async hoursOf => ({ success: true, stats: await hoursOf('created') }))
  hoursRoute('doneByTime', async hoursOf => ({ success: true, stats: await hoursOf('done') }))
}
