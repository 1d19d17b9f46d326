/*
 * Sends the same kind of statistics query for different metrics, hotels and periods, and turns the
 * median response times into rows with limits. The session of the head office is read from the
 * database in the data folder, so the server must already have its data there. Its headers serve
 * both the member list and the timed queries.
 */
import type { AnalysableQuorls, StatisticsQuery } from '../api/analytics/statistics.ts'
import { roomMetricTable } from '../server/analytics/rooms/roomMetricTable.ts'
import { createClient } from './client.ts'
import { sessionOfHeadOffice } from './headOffice.ts'
import { median, repeat, type Hotel, type Row } from './harness.ts'

const ofRooms = [...Object.keys(roomMetricTable), 'label_Baby cot_credits_sum']
const ofTasks = ['created', 'done', 'resolutionTime'].map(what => `TASKS_${what}_total`)

/**
 * Measures how long the server takes to return the metrics of all rooms, and of tasks, which are the most frequent
 * entries.
 */
export async function hotelMetrics({ address, folder }: Hotel): Promise<Row[]> {
  const { timeRequest, headers } = createClient(address, sessionOfHeadOffice(folder))
  const answer = await fetch(`${address}/admin/connectedQuorls/getMembers`, { headers })
  const { members } = (await answer.json()) as AnalysableQuorls
  // Hotels without the housekeeping tool are left out. At least one must remain, because the query
  // for a single hotel takes the first ID.
  const quorls = members.filter(({ tools }) => tools.includes('housekeeping')).map(({ ID }) => ID)
  const now = Date.now() / 1000
  const time = async (types: string[], quorls: StatisticsQuery['quorls'], days: number) => {
    const body: StatisticsQuery = {
      quorls,
      types,
      period: 'day',
      sumTypes: true,
      groupQuorls: true,
      minDate: now - days * 86_400,
      maxDate: now,
    }
    // Of 20 sorted times, `median` takes the one at index 10, so up to nine slower outliers don't
    // change the result.
    return median(await repeat(20, () => timeRequest('POST', 'qvStatistic/getStatistics', body)))
  }
  return [
    {
      what: `Metrics of rooms, ${quorls.length} hotels, one year`,
      measured: await time(ofRooms, quorls, 365),
      limit: 100,
      unit: 'ms',
    },
    {
      what: 'Metrics of rooms, one hotel, one month',
      measured: await time(ofRooms, [quorls[0]!], 30),
      limit: 20,
      unit: 'ms',
    },
    {
      what: 'Metrics of tasks, all hotels, one year',
      measured: await time(ofTasks, quorls, 365),
      limit: 100,
      unit: 'ms',
    },
  ]
}
