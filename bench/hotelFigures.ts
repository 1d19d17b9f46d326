import type { AnalysableQuorls, StatisticsQuery } from '../api/figures/statistics.ts'
import { openSession, xsrfToken } from '../server/core/accounts/sessions.ts'
import { openDatabase } from '../server/core/data/database.ts'
import { steps } from '../server/schema.ts'
import { table } from '../server/analytics/rooms/table.ts'
import { join } from 'node:path'
import { askingIn } from './asking.ts'
import { median, repeat, type Hotel, type Row } from './harness.ts'

/** The head office signs on elsewhere, by more steps than matter here. */
function sessionOfHeadOffice(folder: string) {
  const db = openDatabase(join(folder, 'hotel.sqlite'), steps)
  const { ID } = db.get<{ ID: number }>("SELECT ID FROM users WHERE login = 'headoffice'")!
  const sessionID = openSession(db, ID, { deviceID: '', appOS: '', webAppVersion: '' })
  db.close()
  return { 'X-Si': sessionID, 'X-XSRF-TOKEN': xsrfToken(sessionID) }
}

const ofRooms = [...Object.keys(table), 'label_Baby cot_credits_sum']
const ofTasks = ['created', 'done', 'resolutionTime'].map(what => `TASKS_${what}_total`)

/** What became of the rooms, with every figure that there is, and of the tasks, which are most of all entries. */
export async function hotelFigures({ address, folder }: Hotel): Promise<Row[]> {
  const { ask, headers } = askingIn(address, sessionOfHeadOffice(folder))
  const answer = await fetch(`${address}/admin/connectedQuorls/getMembers`, { headers })
  const { members } = (await answer.json()) as AnalysableQuorls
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
