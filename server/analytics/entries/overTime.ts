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

const countBySql = (groupSql: string, from: string) =>
  `SELECT ${groupSql} AS at, count(*) AS count FROM ${from} GROUP BY at`
const dayOfSql = (time: string) => `${localTimeSql(time)} / 86400`
const hourOfSql = (time: string) => `${localTimeSql(time)} % 86400 / 3600`

/**
 * Queries that count entries by day. "done" are entries that were created in the period and are done by now, counted on
 * the day of their creation; "doneInTimespan" are entries that were done in the period.
 */
const countsByDaySql = {
  created: countBySql(dayOfSql('begins'), createdSql),
  done: countBySql(dayOfSql('begins'), createdAndDoneSql),
  doneInTimespan: countBySql(dayOfSql('stateTime'), doneSql),
}
/** Like `countsByDaySql`, by the hour of the day at which entries were created or done. */
const countsByHourSql = {
  created: countBySql(hourOfSql('begins'), createdSql),
  done: countBySql(hourOfSql('stateTime'), createdAndDoneSql),
  doneInTimespan: countBySql(hourOfSql('stateTime'), doneSql),
}

/** Runs one of these queries. `nameOf` names the bar of the chart for a day or an hour. */
async function loadCounts(
  db: Database,
  selection: EntrySelection,
  select: string,
  nameOf: (at: number) => string,
): Promise<Counts> {
  // Let other requests run first, since counting the entries of some years takes a tenth of a second.
  await yieldToEventLoop()
  const rows = queryEntries<{ at: number; count: number }>(db, selection, select)
  const counts: Counts = {}
  for (const { at, count } of rows) {
    const name = nameOf(at)
    counts[name] = (counts[name] ?? 0) + count
  }
  return counts
}

const hourName = (hour: number) => String(hour).padStart(2, '0')

/** Pattern for the names of time buckets, in upper or lower case. */
const bucketPattern = timeBucketTypes.join('|').replace(/[a-z]/g, letter => `[${letter}${letter.toUpperCase()}]`)

/** Route for the number of entries created and done, by date or by hour of the day. */
export function countOverTimeRoutes(app: FastifyInstance) {
  const { db } = app

  app.post(
    '/tmStatistic/getCompareCountForDoneTasks',
    {
      schema: {
        body: objectSchema<CompareCountRequest>(
          { groupBy: { type: 'string', pattern: `^(${bucketPattern})$` } },
          { ...chartProperties, start: timeSchema, end: timeSchema, includeDoneInTimespan: { type: 'boolean' } },
        ),
      },
    },
    async (request): Promise<CompareCountAnswer> => {
      const { groupBy, includeDoneInTimespan } = request.body
      const selection = entriesByTimes(request, request.body)
      const bucketOf = (day: number) => timeBucketOf(groupBy.toLowerCase() as TimeBucket, day)
      const doneSelect = includeDoneInTimespan ? countsByDaySql.doneInTimespan : countsByDaySql.done
      return {
        success: true,
        statsCreated: await loadCounts(db, selection, countsByDaySql.created, bucketOf),
        statsDone: await loadCounts(db, selection, doneSelect, bucketOf),
      }
    },
  )

  const schema = { body: objectSchema<EntryDaysRequest>({}, dailyChartProperties) }
  const doneByHourSql = ({ includeDoneInTimespan }: EntryDaysRequest) =>
    includeDoneInTimespan ? countsByHourSql.doneInTimespan : countsByHourSql.done

  app.post('/tmStatistic/createDoneHoursOfDay', { schema }, async (request): Promise<CompareCountAnswer> => {
    const selection = entriesByDates(request, request.body)
    return {
      success: true,
      statsCreated: await loadCounts(db, selection, countsByHourSql.created, hourName),
      statsDone: await loadCounts(db, selection, doneByHourSql(request.body), hourName),
    }
  })

  app.post('/tmStatistic/createHoursExport', { schema }, async (request): Promise<HoursAnswer> => {
    const selection = entriesByDates(request, request.body)
    return { success: true, stats: await loadCounts(db, selection, countsByHourSql.created, hourName) }
  })

  app.post('/tmStatistic/doneByTime', { schema }, async (request): Promise<HoursAnswer> => {
    const selection = entriesByDates(request, request.body)
    return { success: true, stats: await loadCounts(db, selection, doneByHourSql(request.body), hourName) }
  })
}
