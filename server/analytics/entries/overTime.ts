import type {
  CompareCountAnswer,
  CompareCountRequest,
  Counts,
  EntryDaysRequest,
  HoursAnswer,
} from '../../../api/analytics/entryCharts.ts'
import { timeBucketTypes, timeBucketOf, type TimeBucket } from '../../../api/analytics/timeBuckets.ts'
import type { FastifyInstance } from 'fastify'
import { yieldToEventLoop } from '../../core/concurrency/yieldToEventLoop.ts'
import type { Database } from '../../core/data/database.ts'
import { objectSchema, timeSchema } from '../../core/requests/schemas.ts'
import { entriesByTimes, entriesByDates, chartProperties, dailyChartProperties } from './requireEntries.ts'
import { createdSql, queryEntries, createdAndDoneSql, doneSql, type EntrySelection } from './queryEntries.ts'
import { localTimeSql } from './daysByTimeZone.ts'

const countBySql = (what: string, from: string) => `SELECT ${what} AS at, count(*) AS count FROM ${from} GROUP BY at`
const dayOfSql = (time: string) => `${localTimeSql(time)} / 86400`
const hourOfSql = (time: string) => `${localTimeSql(time)} % 86400 / 3600`
const countsByDaySql = {
  created: countBySql(dayOfSql('begins'), createdSql),
  done: countBySql(dayOfSql('begins'), createdAndDoneSql),
  doneInTimespan: countBySql(dayOfSql('stateTime'), doneSql),
}
const countsByHourSql = {
  created: countBySql(hourOfSql('begins'), createdSql),
  done: countBySql(hourOfSql('stateTime'), createdAndDoneSql),
  doneInTimespan: countBySql(hourOfSql('stateTime'), doneSql),
}

async function loadCounts(
  db: Database,
  selection: EntrySelection,
  select: string,
  nameOf: (at: number) => string,
): Promise<Counts> {
  // Let other requests run first, since counting the entries of some years takes a tenth of a second.
  await yieldToEventLoop()
  const all: Counts = {}
  for (const { at, count } of queryEntries<{ at: number; count: number }>(db, selection, select)) {
    const name = nameOf(at)
    all[name] = (all[name] ?? 0) + count
  }
  return all
}

const hourName = (hour: number) => String(hour).padStart(2, '0')

const anyCase = timeBucketTypes.join('|').replace(/[a-z]/g, letter => `[${letter}${letter.toUpperCase()}]`)

/** Route for the number of entries created and done, by date or by hour of the day. */
export function countOverTimeRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/tmStatistic/getCompareCountForDoneTasks',
    {
      schema: {
        body: objectSchema<CompareCountRequest>(
          { groupBy: { type: 'string', pattern: `^(${anyCase})$` } },
          { ...chartProperties, start: timeSchema, end: timeSchema, includeDoneInTimespan: { type: 'boolean' } },
        ),
      },
    },
    async (request): Promise<CompareCountAnswer> => {
      const { groupBy, includeDoneInTimespan } = request.body
      const selection = entriesByTimes(request, request.body)
      const nameOf = (day: number) => timeBucketOf(groupBy.toLowerCase() as TimeBucket, day)
      return {
        success: true,
        statsCreated: await loadCounts(db, selection, countsByDaySql.created, nameOf),
        statsDone: await loadCounts(
          db,
          selection,
          includeDoneInTimespan ? countsByDaySql.doneInTimespan : countsByDaySql.done,
          nameOf,
        ),
      }
    },
  )

  const schema = { body: objectSchema<EntryDaysRequest>({}, dailyChartProperties) }
  type Hours = (what: 'created' | 'done') => Promise<Counts>
  const hoursRoute = (path: string, answer: (hoursOf: Hours) => Promise<CompareCountAnswer | HoursAnswer>) =>
    app.post(`/tmStatistic/${path}`, { schema }, async request => {
      const selection = entriesByDates(request, request.body)
      const done = request.body.includeDoneInTimespan ? countsByHourSql.doneInTimespan : countsByHourSql.done
      return answer(what => loadCounts(db, selection, what === 'done' ? done : countsByHourSql.created, hourName))
    })
  hoursRoute('createDoneHoursOfDay', async hoursOf => ({
    success: true,
    statsCreated: await hoursOf('created'),
    statsDone: await hoursOf('done'),
  }))
  hoursRoute('createHoursExport', async hoursOf => ({ success: true, stats: await hoursOf('created') }))
  hoursRoute('doneByTime', async hoursOf => ({ success: true, stats: await hoursOf('done') }))
}
