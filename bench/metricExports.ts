/*
 * Requests table exports as the head office while pings run in parallel, and reports both the
 * slowest export and the longest delay of a ping. Each table is exported as data and as PDF, one
 * request at a time, so a delay can be attributed to a single export. The whole list runs twice,
 * and only the second round counts.
 */
import type { TableExportRequest } from '../api/analytics/export.ts'
import type { StatTableName } from '../api/analytics/columns.ts'
import type { AnalysableQuorls, AnalyticsTool } from '../api/analytics/statistics.ts'
import { columnsOf } from '../api/analytics/tableColumns.ts'
import { createClient, startPings } from './client.ts'
import type { Hotel, Row } from './harness.ts'
import { sessionOfHeadOffice } from './headOffice.ts'

/**
 * The third entry tells apart uses of the same table, as with `createDoneTableModule`. Where it is
 * missing, an empty text is sent.
 */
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

/**
 * Turns a time into a UTC day with the day first: 2025-03-09 becomes 09.03.2025.
 */
const dayText = (time: number) => new Date(time).toISOString().slice(0, 10).split('-').reverse().join('.')
const year = 365 * 86_400_000

/**
 * Exports tables of all hotels for a year, compared with the previous one, and measures how long other requests wait.
 */
export async function metricExports({ address, folder }: Pick<Hotel, 'address' | 'folder'>): Promise<Row[]> {
  const { timeRequest, headers } = createClient(address, sessionOfHeadOffice(folder))
  const answer = await fetch(`${address}/admin/connectedQuorls/getMembers`, { headers })
  const { members } = (await answer.json()) as AnalysableQuorls
  const pings = startPings(address)
  const now = Date.now()
  const times: number[] = []
  const delays: number[] = []
  async function timeExport(format: 'data' | 'pdf', body: TableExportRequest & { pdfOption?: object }) {
    // This result is dropped, so that delays from before the export don't count towards it.
    await pings.slowest()
    const time = await timeRequest('POST', `analytics/export/${format}`, body)
    const delay = await pings.slowest()
    times.push(time)
    delays.push(delay)
    // With the environment variable EACH set, every export is printed with its time and delay,
    // which shows the table behind a slow result.
    if (process.env.EACH) console.log(body.reportParams.table, format, time.toFixed(0), delay.toFixed(0))
  }
  for (const [selectedTool, table, type = ''] of [...tables, ...tables]) {
    // Only hotels that have the tool are included. The compared year ends on the day on which the
    // main one starts.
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
    await timeExport('data', body)
    await timeExport('pdf', { ...body, pdfOption: {} })
  }
  await pings.stop()
  // Skip the first round, which is for warming up.
  const slowestOfSecondRound = (values: number[]) => Math.max(...values.slice(values.length / 2))
  // Eight tables in two formats make 16 values per round, so the maximum is taken from the last 16
  // of 32. This relies on both rounds adding equally many.
  const slowestExport = slowestOfSecondRound(times)
  return [
    { what: 'The slowest export of all hotels for a year', measured: slowestExport, limit: 1000, unit: 'ms' },
    { what: 'Delay of other requests meanwhile', measured: slowestOfSecondRound(delays), limit: 50, unit: 'ms' },
  ]
}
