import { afterEach, expect, test, vi } from 'vitest'
import type { ReportRun, ReportScheduleForm } from '../../../api/reports.ts'
import { ann } from '../../tasks/fixture.ts'
import { openNewYear } from '../entries/fixture.ts'
import { makeReports, writeDueRuns } from '../reports/runs.ts'
import { daysOfReport } from './daysOfReport.ts'

afterEach(() => void vi.useRealTimers())

const filters = {
  duration: 'lastWeek',
  durationCompare: 'weekBefore',
  reportColumns: [37, 39, 40],
  exportParams: { type: 'REPAIR', quorlIds: [1, 2], startDate: '21.12.2026', endDate: '27.12.2026' },
}

/** On Saturday, the 2nd of January, Ann has some repairs behind her. From then on she wants their figures every morning. */
async function openSchedule(reportType: string) {
  const { app, db, call, entry, goTo, get, post, enter } = await openNewYear()
  db.run("INSERT INTO rights (quorlID, module, action) VALUES (1, 'repair', 'report')")
  await entry('30 9:00', 'REPAIR')
  await entry('31 9:00', 'REPAIR', { '31 10:00': 'do' })
  goTo('2 9:00')
  const form: ReportScheduleForm = {
    reportName: 'Repairs',
    reportType,
    quorlID: 1,
    timeZone: 'Europe/London',
    isRepeat: 'Y',
    repeatBasis: 'daily',
    reportStartDate: '2027-01-03',
    reportDateTime: '0000-00-00 06:30:00',
    outputAs: 'analytics',
    recipientEmails: null,
    meta: { filters },
  }
  const { reportSchedule } = await call(ann, 'report/saveReportSchedule', form)
  return {
    db,
    reportSchedulerID: reportSchedule.ID,
    call,
    /** The run of this morning, and its file. */
    async run(day: number) {
      goTo(`${day} 6:30`)
      writeDueRuns(app.db)
      await makeReports(app)
      const last = { listType: 'queue', reportSchedulerID: reportSchedule.ID }
      const [run]: ReportRun[] = (await call(ann, 'report/reportQueueList', last)).reportQueueList
      return { ...run, file: run?.filePath && (await get(`/${run.filePath}`, enter(ann))).rawPayload }
    },
    async byHand(days: object, more: object = {}) {
      const reportParams = {
        table: 'createDoneTableModule',
        selectedTool: 'repairTool',
        ...filters.exportParams,
        ...days,
      }
      const body = { reportParams, reportColumns: filters.reportColumns, ...more }
      return post(`/analytics/export/${'pdfOption' in more ? 'pdf' : 'data'}`, body, enter(ann))
    },
  }
}

/** Paper tells in itself when it was printed. */
const contentOf = (file: Buffer) => file.toString('latin1').replace(/\/(CreationDate|ID) .*/g, '')

test.for([false, true])(
  'what comes by itself is what is exported by hand at that moment (on paper: %s)',
  async onPaper => {
    const { run, byHand } = await openSchedule(`repairTool-created${onPaper ? 'PDF' : 'Export'}`)
    const { file } = await run(4)
    const answer = await byHand(
      { startDate: '28.12.2026', endDate: '03.01.2027', startDateCompare: '21.12.2026', endDateCompare: '27.12.2026' },
      onPaper ? { pdfOption: {} } : {},
    )
    const other = onPaper ? answer.rawPayload : Buffer.from(answer.body, 'base64')
    expect(other.length).toBeGreaterThan(1000)
    expect(contentOf(other)).toBe(contentOf(file as Buffer))
  },
)

test('a hotel that is no longer open is left out, and without any the schedule pauses', async () => {
  const { db, run, byHand, call, reportSchedulerID } = await openSchedule('repairTool-createdExport')
  db.run('DELETE FROM memberships WHERE quorlID = 2 AND userID = ?', ann)
  const { file } = await run(3)
  const days = {
    startDate: '21.12.2026',
    endDate: '27.12.2026',
    startDateCompare: '14.12.2026',
    endDateCompare: '20.12.2026',
  }
  expect(Buffer.from((await byHand(days)).body, 'base64').equals(file as Buffer)).toBe(true)
  const { csv } = (await byHand(days, { format: 'csv' })).json()
  expect(csv).toContain('"Seaview"')
  expect(csv).not.toContain('Park')
  expect(csv).toMatch(/"One hotel is left out: .*"$/)

  db.run("UPDATE quorls SET products = '[]'")
  expect((await run(4)).failure).toMatch(/not open to you/)
  const { reportScheduler } = await call(ann, 'report/reportSchedulerDetail', { reportSchedulerID })
  expect(reportScheduler).toMatchObject({ reportStatus: 'paused', meta: { filters } })
})

const chosen = {
  startDate: '01.11.2026',
  endDate: '30.11.2026',
  startDateCompare: '01.11.2025',
  endDateCompare: '30.11.2025',
}
test.for<[string, Parameters<typeof daysOfReport>, string[]]>([
  [
    'the week before',
    [{ fromDate: '21.12.2026', toDate: '27.12.2026' }, chosen, 'weekBefore'],
    ['14.12.2026', '20.12.2026'],
  ],
  [
    'the year before',
    [{ fromDate: '01.12.2026', toDate: '31.12.2026' }, chosen, 'yearBefore'],
    ['01.12.2025', '31.12.2025'],
  ],
  [
    'as far away as they were',
    [{ fromDate: '01.12.2026', toDate: '31.12.2026' }, chosen, 'custom'],
    ['01.12.2025', '31.12.2025'],
  ],
  [
    'as many as they were',
    [{ fromDate: '01.12.2026', toDate: '31.12.2026' }, { ...chosen, endDateCompare: '07.11.2025' }, 'custom'],
    ['01.12.2025', '07.12.2025'],
  ],
  [
    'the same beside all that there was',
    [{ fromDate: '', toDate: '' }, chosen, 'custom'],
    ['01.11.2025', '30.11.2025'],
  ],
  ['none', [{ fromDate: '01.12.2026', toDate: '31.12.2026' }, chosen, ''], []],
  ['none for what makes no sense', [{ fromDate: '01.12.2026', toDate: '31.12.2026' }, { startDate: {} }, 'custom'], []],
])('days of a report are compared with %s', ([, asked, before]) => {
  const { startDateCompare, endDateCompare } = daysOfReport(...asked)
  expect([startDateCompare, endDateCompare].filter(Boolean)).toEqual(before)
})
