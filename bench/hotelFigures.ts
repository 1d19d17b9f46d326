/*
 * Times statistics requests to a running server in a session of the head office. The member list
 * supplies the IDs of the hotels that have the housekeeping tool, and these IDs then go into the
 * queries. The measurements are awaited one after the other while the result array is built, so
 * they don't compete with each other for the server.
 */
import type { AnalysableQuorls, StatisticsQuery } from '../api/analytics/statistics.ts'
import { table } from '../server/analytics/rooms/table.ts'
import { askingIn } from './asking.ts'
import { sessionOfHeadOffice } from './headOffice.ts'
import { median, repeat, type Hotel, type Row } from './harness.ts'

const ofRooms = [...Object.keys(table), 'label_Baby cot_credits_sum']
const ofTasks = ['created', 'done', 'resolutionTime'].map(what => `TASKS_${what}_total`)

/** What became of the rooms, with every figure that there is, and of the tasks, which are most of all entries. */
export async function hotelFigures({ address, folder }: Hotel): Promise<Row[]> {
  const { ask, headers } = askingIn(address, sessionOfHeadOffice(folder))
  const answer = await fetch(`${address}/admin/connectedQuorls/getMembers`, { headers })
  const { members } = (await answer.json()) as AnalysableQuorls
  const quorls = members.filter(({ tools }) => tools.includes('housekeeping')).map(({ ID }) => ID)
  // In seconds, like the 86,400 per day below: for 30 days, minDate is 2,592,000 less than
  // maxDate.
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
    // The 20 requests run in sequence, and the median keeps a single slow one, such as the first,
    // from deciding the result.
    return median(await repeat(20, () => ask('POST', 'qvStatistic/getStatistics', body)))
  }
  return [
    {
      what: `The rooms of ${quorls.length} hotels, for a year`,
      measured: await time(ofRooms, quorls, 365),
      wanted: 100,
      unit: 'ms',
    },
    {
      what: 'Those of one hotel, for a month',
      measured: await time(ofRooms, [quorls[0]!], 30),
      wanted: 20,
      unit: 'ms',
    },
    { what: 'The tasks of all, for a year', measured: await time(ofTasks, quorls, 365), wanted: 100, unit: 'ms' },
  ]
}
