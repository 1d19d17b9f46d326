import { once } from 'node:events'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { Worker } from 'node:worker_threads'
import type { ReportFiltersAnswer, ReportMeta, ReportScheduleForm, ReportTypesAnswer } from '../api/entries/reports.ts'
import { openReadOnly } from '../server/core/data/database.ts'
import { signInClient } from './client.ts'
import type { Hotel, Row } from './harness.ts'

const reports = 500
const minute = 60_000

/** Returns a function that selects the hotel and filters for a report, by its type and index. */
function createSubjects(folder: string) {
  const db = openReadOnly(join(folder, 'hotel.sqlite'))
  // Leave out the head office, which has few of the tools.
  const quorls = db.all<{ ID: number }>("SELECT ID FROM quorls WHERE tmTools != '[]'").map(({ ID }) => ID)
  const series = db.all<{ quorlID: number; taskID: number; dayID: number }>(
    `SELECT quorlID, taskID, dayID FROM taskDays JOIN taskVersions ON taskVersions.ID = versionID
     WHERE checklistID IS NOT NULL AND list = 'tasks' GROUP BY taskID ORDER BY count(*) DESC LIMIT 50`,
  )
  const rooms = db.all<{ quorlID: number; ID: number }>("SELECT quorlID, ID FROM workUnits WHERE roomType = 'room'")
  db.close()

  return (type: string, at: number): { quorlID: number; meta: ReportMeta } => {
    const quorlID = quorls[at % quorls.length]!
    const about = (filters: object, place = quorlID) => ({
      quorlID: place,
      meta: { filters: { duration: 'lastMonth', ...filters } },
    })
    const { quorlID: place, ...subject } = series[at % series.length]!
    if (type === 'taskPDF') return about(subject, place)
    if (type === 'taskExport') return about({ subject, withRepeats: true }, place)
    if (type === 'checklistCompletionStatisticsPDF') return about({ filters: { ...subject, groupBy: 'auto' } }, place)
    if (type === 'workGroupExport') return about({ selectedQuorl: quorlID })
    if (type.startsWith('mb_room')) {
      const room = rooms[at % rooms.length]!
      return about({ unitID: room.ID }, room.quorlID)
    }
    // Reports with metrics compare all hotels.
    return type.includes('-') ? about({ exportParams: { quorlIds: quorls } }) : about({})
  }
}

/** Measures hundreds of reports that are due at the same time in the morning, when users start working. */
export async function morningReports({ address, folder }: Pick<Hotel, 'address' | 'folder'>): Promise<Row[]> {
  const { ask, headers } = await signInClient(address, 'admin')
  const read = async <Answered>(path: string, body: object) =>
    (await (
      await fetch(`${address}/${path}`, { method: 'POST', headers, body: JSON.stringify(body) })
    ).json()) as Answered
  const types = Object.keys((await read<ReportTypesAnswer>('report/reportTypesList', {})).reportTypesList)
  const subjectOf = createSubjects(folder)
  /** Returns the settings of a report with all available columns. */
  async function createSettings(reportType: string, at: number) {
    const { quorlID, meta } = subjectOf(reportType, at)
    const { columns } = await read<ReportFiltersAnswer>('report/reportFilters', { reportType, quorlID, meta })
    const chosen = columns && { [columns.name]: columns.options.map(({ value }) => value) }
    const isField = columns?.name === 'reportFields'
    return { quorlID, meta: isField ? { ...meta, ...chosen } : { filters: { ...meta.filters, ...chosen } } }
  }
  // Leave enough time to schedule all reports before they are due.
  const due = Math.ceil((Date.now() + minute) / minute) * minute
  const reportDateTime = `${new Date(due).toISOString().slice(0, 16).replace('T', ' ')}:00`
  for (let at = 0; at < reports; at++) {
    const reportType = types[at % types.length]!
    const form: ReportScheduleForm = {
      ...(await createSettings(reportType, at)),
      reportName: `Report ${at}`,
      reportType,
      timeZone: 'UTC',
      isRepeat: 'N',
      reportDateTime,
      outputAs: 'email',
      recipientEmails: ['manager@hotel.example'],
    }
    await ask('POST', 'report/saveReportSchedule', form)
  }

  const pings = new Worker(new URL('pings.ts', import.meta.url), { workerData: address })
  async function slowestPing(): Promise<number> {
    pings.postMessage('tell')
    return ((await once(pings, 'message')) as [number])[0]
  }
  await setTimeout(due - Date.now() - 1000)
  await slowestPing()
  const db = openReadOnly(join(folder, 'hotel.sqlite'))
  const count = (states: string) =>
    db.get<{ count: number }>(`SELECT count(*) AS count FROM reportRuns WHERE state IN (${states})`)!.count
  while (count("'done', 'failed'") < reports && Date.now() < due + 5 * minute) await setTimeout(100)
  const measured = (Date.now() - due) / 1000
  const waited = await slowestPing()
  const failed = reports - count("'done'")
  db.close()
  await pings.terminate()
  const mails = readdirSync(join(folder, 'mail')).filter(name => name.startsWith('report-')).length
  return [
    { what: `${reports} reports of ${types.length} types, and their emails`, measured, limit: 60, unit: 's' },
    { what: 'Missing reports or emails', measured: Math.max(failed, reports - mails), limit: 0, unit: '' },
    { what: 'Delay of other requests meanwhile', measured: waited, limit: 50, unit: 'ms' },
  ]
}
