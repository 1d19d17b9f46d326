/*
 * Schedules 500 reports for the same minute, then waits until the server has finished them and
 * checks the database and the mail folder for missing ones. The types that the server offers are
 * used in turn, each with a hotel, task or room that `createSubjects` picks from the database.
 * Pings measure meanwhile how long other requests wait. The scheduling must be complete before the
 * due time, as the measured duration starts there.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import type { ReportFiltersAnswer, ReportMeta, ReportScheduleForm, ReportTypesAnswer } from '../api/entries/reports.ts'
import { openReadOnly } from '../server/core/data/database.ts'
import { signInClient, startPings } from './client.ts'
import type { Hotel, Row } from './harness.ts'

const reportCount = 500
const minuteMs = 60_000

/** Returns a function that selects the hotel and filters for a report, by its type and index. */
function createSubjects(folder: string) {
  // The connection is needed only to load the lists. The returned function works on these arrays
  // after it is closed.
  const db = openReadOnly(join(folder, 'hotel.sqlite'))
  // Leave out the head office, which has few of the tools.
  const quorls = db.all<{ ID: number }>("SELECT ID FROM quorls WHERE tmTools != '[]'").map(({ ID }) => ID)
  // Takes the 50 tasks with a checklist that have the most days, so that reports about a task have
  // much to show. Grouping leaves one day for each task.
  const series = db.all<{ quorlID: number; taskID: number; dayID: number }>(
    `SELECT quorlID, taskID, dayID FROM taskDays JOIN taskVersions ON taskVersions.ID = versionID
     WHERE checklistID IS NOT NULL AND list = 'tasks' GROUP BY taskID ORDER BY count(*) DESC LIMIT 50`,
  )
  const rooms = db.all<{ quorlID: number; ID: number }>("SELECT quorlID, ID FROM workUnits WHERE roomType = 'room'")
  db.close()

  const createSubject = (quorlID: number, filters: object): { quorlID: number; meta: ReportMeta } => ({
    quorlID,
    meta: { filters: { duration: 'lastMonth', ...filters } },
  })
  return (type: string, index: number) => {
    // The index wraps around in each list: with 60 hotels, report 75 gets the one at index 15.
    const quorlID = quorls[index % quorls.length]!
    // The hotel is split off because it belongs beside `meta`, while the task and day go into the
    // filters. It must be the task's own hotel, not the one chosen above.
    const { quorlID: quorlOfTask, ...task } = series[index % series.length]!
    const room = rooms[index % rooms.length]!
    switch (type) {
      case 'taskPDF':
        return createSubject(quorlOfTask, task)
      case 'taskExport':
        return createSubject(quorlOfTask, { subject: task, withRepeats: true })
      case 'checklistCompletionStatisticsPDF':
        return createSubject(quorlOfTask, { filters: { ...task, groupBy: 'auto' } })
      case 'workGroupExport':
        return createSubject(quorlID, { selectedQuorl: quorlID })
    }
    // Checked before the hyphen, so a type that starts with "mb_room" gets a room even if its name
    // also has a hyphen.
    if (type.startsWith('mb_room')) return createSubject(room.quorlID, { unitID: room.ID })
    // Reports with metrics compare all hotels.
    if (type.includes('-')) return createSubject(quorlID, { exportParams: { quorlIds: quorls } })
    return createSubject(quorlID, {})
  }
}

/** Measures hundreds of reports that are due at the same time in the morning, when users start working. */
export async function morningReports({ address, folder }: Pick<Hotel, 'address' | 'folder'>): Promise<Row[]> {
  const { timeRequest, headers } = await signInClient(address, 'admin')
  async function post<T>(path: string, body: object): Promise<T> {
    const response = await fetch(`${address}/${path}`, { method: 'POST', headers, body: JSON.stringify(body) })
    return (await response.json()) as T
  }
  const { reportTypesList } = await post<ReportTypesAnswer>('report/reportTypesList', {})
  const types = Object.keys(reportTypesList)
  const subjectOf = createSubjects(folder)
  /** Returns the settings of a report with all available columns. */
  async function createSettings(reportType: string, index: number) {
    const { quorlID, meta } = subjectOf(reportType, index)
    const { columns } = await post<ReportFiltersAnswer>('report/reportFilters', { reportType, quorlID, meta })
    // Types without selectable columns keep their settings unchanged.
    if (!columns) return { quorlID, meta }
    const selectedColumns = { [columns.name]: columns.options.map(({ value }) => value) }
    // The columns called "reportFields" belong directly in `meta`, while others are expected among
    // the filters.
    if (columns.name === 'reportFields') return { quorlID, meta: { ...meta, ...selectedColumns } }
    return { quorlID, meta: { filters: { ...meta.filters, ...selectedColumns } } }
  }
  // Leave enough time to schedule all reports before they are due.
  const dueTime = Math.ceil((Date.now() + minuteMs) / minuteMs) * minuteMs
  // The due time is a full minute, between one and two minutes ahead: at 08:00:20 it is 08:02:00.
  // It is written in UTC, in line with the `timeZone` of the form.
  const reportDateTime = `${new Date(dueTime).toISOString().slice(0, 16).replace('T', ' ')}:00`
  for (let index = 0; index < reportCount; index++) {
    const reportType = types[index % types.length]!
    const form: ReportScheduleForm = {
      ...(await createSettings(reportType, index)),
      reportName: `Report ${index}`,
      reportType,
      timeZone: 'UTC',
      isRepeat: 'N',
      reportDateTime,
      outputAs: 'email',
      recipientEmails: ['manager@hotel.example'],
    }
    // Saved one by one, so scheduling doesn't flood the server.
    await timeRequest('POST', 'report/saveReportSchedule', form)
  }

  // Started only now, so that the requests for scheduling don't affect the delays.
  const pings = startPings(address)
  // Waits until a second before the reports are due. If that has already passed, the timer ends
  // almost at once.
  await setTimeout(dueTime - Date.now() - 1000)
  await pings.slowest()
  const db = openReadOnly(join(folder, 'hotel.sqlite'))
  // The states are inserted into the SQL as they are, so callers pass them with their quotes.
  const countReports = (states: string) =>
    db.get<{ count: number }>(`SELECT count(*) AS count FROM reportRuns WHERE state IN (${states})`)!.count
  // Ends the wait after five minutes, in case some reports never reach a final state.
  const latestEnd = dueTime + 5 * minuteMs
  // Failed reports also count as finished here, or a single failure would use up the whole five
  // minutes. Checking every 100 ms makes the result late by about that much at most.
  while (countReports("'done', 'failed'") < reportCount && Date.now() < latestEnd) await setTimeout(100)
  const measured = (Date.now() - dueTime) / 1000
  const delay = await pings.slowest()
  // Only successful reports count here, so failed ones are among the missing.
  const missingReports = reportCount - countReports("'done'")
  db.close()
  await pings.stop()
  const mails = readdirSync(join(folder, 'mail')).filter(name => name.startsWith('report-'))
  // The larger of both numbers is reported below, so a report that lacks its email too isn't
  // counted twice: 3 missing reports and 5 missing emails give 5.
  const missingMails = reportCount - mails.length
  return [
    { what: `${reportCount} reports of ${types.length} types, and their emails`, measured, limit: 60, unit: 's' },
    { what: 'Missing reports or emails', measured: Math.max(missingReports, missingMails), limit: 0, unit: '' },
    { what: 'Delay of other requests meanwhile', measured: delay, limit: 50, unit: 'ms' },
  ]
}
