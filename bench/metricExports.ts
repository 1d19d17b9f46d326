import type { TableExportRequest } from '../api/analytics/export.ts'
import type { StatTableName } from '../api/analytics/columns.ts'
import type { AnalysableQuorls, AnalyticsTool } from '../api/analytics/statistics.ts'
import { columnsOf } from '../api/analytics/tableColumns.ts'
import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { createClient } from './client.ts'
import type { Hotel, Row } from './harness.ts'
import { sessionOfHeadOffice } from './headOffice.ts'

const tables: [AnalyticsTool, StatTableName, type?: string][] = [
  ['tasks2', 'createDoneTableModule', 'TASKS'],
  ['tasks2', 'taskCompletionTableModule'],
  ['repairTool', 'createDoneTableModule', 'REPAIR'],
  ['housekeeping', 'housekeepingTable_new_1'],
  ['housekeeping', 'housekeepingTable_new_4'],
  ['housekeeping', 'activity_table_1'],
  ['member', 'activeUsersTableModule'],
  ['member', 'activeDevicesTableModule'],
]

const dayText = (time: number) => new Date(time).toISOString().slice(0, 10).split('-').reverse().join('.')
const year = 365 * 86_400_000

/**
 * Exports tables of all hotels for a year, compared with the previous one, and measures how long other requests wait.
 */
export async function metricExports({ address, folder }: Pick<Hotel, 'address' | 'folder'>): Promise<Row[]> {
  const { ask, headers } = createClient(address, sessionOfHeadOffice(folder))
  const answer = await fetch(`${address}/admin/connectedQuorls/getMembers`, { headers })
  const { members } = (await answer.json()) as AnalysableQuorls
  const pings = new Worker(new URL('pings.ts', import.meta.url), { workerData: address })
  async function slowestPing(): Promise<number> {
    pings.postMessage('tell')
    return ((await once(pings, 'message')) as [number])[0]
  }
  const now = Date.now()
  const times: number[] = []
  const waits: number[] = []
  for (const [selectedTool, table, type = ''] of [...tables, ...tables]) {
    const body: TableExportRequest = {
      reportParams: {
        table,
        type,
        selectedTool,
        quorlIds: members.filter(({ tools }) => tools.includes(selectedTool)).map(({ ID }) => ID),
        startDate: dayText(now - year),
        endDate: dayText(now),
        startDateCompare: dayText(now - 2 * year),
        endDateCompare: dayText(now - year),
      },
      reportColumns: columnsOf(table).map(({ uniqueId }) => uniqueId),
    }
    for (const [path, more] of [
      ['data', {}],
      ['pdf', { pdfOption: {} }],
    ] as const) {
      await slowestPing()
      times.push(await ask('POST', `analytics/export/${path}`, { ...body, ...more }))
      waits.push(await slowestPing())
      if (process.env.EACH) console.log(table, path, times.at(-1)!.toFixed(0), waits.at(-1)!.toFixed(0))
    }
  }
  await pings.terminate()
  // Skip the first round, which is for warming up.
  const slowest = (all: number[]) => Math.max(...all.slice(all.length / 2))
  return [
    { what: 'The slowest export of all hotels for a year', measured: slowest(times), limit: 1000, unit: 'ms' },
    { what: 'Delay of other requests meanwhile', measured: slowest(waits), limit: 50, unit: 'ms' },
  ]
}
