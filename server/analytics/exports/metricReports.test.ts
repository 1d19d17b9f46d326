/*
 * Checks that a scheduled report on figures tells the same as an export by hand, and that it
 * follows what its owner may still see. `createSchedule` prepares the hotel, the repairs and a
 * daily schedule; its `run` moves the clock and makes the file, and its `byHand` asks the export
 * route for the same table. The last two tests need no schedule: they check the compared days and
 * the choices that a table offers.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import type { ReportRun, ReportScheduleForm } from '../../../api/entries/reports.ts'
import { readSheet, type ReadTable } from '../../core/documents/readSheet.ts'
import { backgroundSession } from '../../core/accounts/sessions.ts'
import { reportContext, type Report } from '../../entries/reports/report.ts'
import { ann } from '../../tasks/fixture.ts'
import { temporaryFolder } from '../../testing/fixture.ts'
import { createNewYearHotel } from '../entries/fixture.ts'
import { reportMaker, createDueRuns } from '../reports/runs.ts'
import { datesOfReport } from './datesOfReport.ts'

afterEach(() => void vi.useRealTimers())

/**
 * The dates are those of the moment of choosing. A run has to work out its own from `duration` and
 * `durationCompare`: on 4 January, last week is 28 December to 3 January, and 21 to 27 December
 * becomes the week before.
 */
const filters = {
  duration: 'lastWeek',
  durationCompare: 'weekBefore',
  reportColumns: [37, 39, 40],
  exportParams: { type: 'REPAIR', quorlIds: [1, 2], startDate: '21.12.2026', endDate: '27.12.2026' },
}

/** On Saturday, 2 January, Ann creates some repairs and schedules a daily report on them. */
async function createSchedule(reportType: string) {
  const { app, db, call, entry, goTo, get, post, enter } = await createNewYearHotel()
  db.run("INSERT INTO rights (quorlID, module, action) VALUES (1, 'repair', 'report')")
  await entry('30 9:00', 'REPAIR')
  await entry('31 9:00', 'REPAIR', { '31 10:00': 'do' })
  goTo('2 9:00')
  // The first run is due on 3 January at 6:30, the day after the schedule is saved, and then one
  // each day.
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
    /** Runs the report on a day of January, and returns it with its file. */
    async run(day: number) {
      // The order counts: the clock must reach the due time before `createDueRuns` looks for due
      // runs, and `reportMaker` can only make what is waiting by then.
      goTo(`${day} 6:30`)
      createDueRuns(app.db)
      await reportMaker(app)()
      const last = { listType: 'queue', reportSchedulerID: reportSchedule.ID }
      const [run]: ReportRun[] = (await call(ann, 'report/reportQueueList', last)).reportQueueList
      // A run that failed has no file, so a test can still look at its `failure` or `remark`.
      return { ...run, file: run?.filePath ? (await get(`/${run.filePath}`, enter(ann))).rawPayload : undefined }
    },
    // `days` comes after the kept settings and replaces their dates. Without it, the export would
    // cover 21 to 27 December.
    async byHand(days: object, more: object = {}) {
      const reportParams = {
        table: 'createDoneTableModule',
        selectedTool: 'repairTool',
        ...filters.exportParams,
        ...days,
      }
      const body = { reportParams, reportColumns: filters.reportColumns, ...more }
      // The mere presence of `pdfOption` asks for paper, so an empty object is enough.
      return post(`/analytics/export/${'pdfOption' in more ? 'pdf' : 'data'}`, body, enter(ann))
    },
  }
}

/**
 * The sheet is read from a path, hence the detour through a temporary folder. At most ten rows are
 * asked for, which is plenty for two hotels.
 */
async function cellsOf(file: Buffer) {
  const path = join(temporaryFolder(), 'sheet')
  writeFileSync(path, file)
  const { rows } = (await readSheet(path, { rows: 10, signs: 1000 })) as ReadTable
  return rows.map(({ cells }) => cells)
}

/** Returns the text of a PDF without its creation time and ID, so that two files can be compared. */
const printOf = (file: Buffer) => file.toString('latin1').replace(/\(D:\d+Z\)|\/ID .*/g, '')

/**
 * What a run on 4 January should arrive at by itself, written out for the export by hand.
 */
const lastWeek = {
  startDate: '28.12.2026',
  endDate: '03.01.2027',
  startDateCompare: '21.12.2026',
  endDateCompare: '27.12.2026',
}

test('a scheduled table equals an export at the same time', async () => {
  const { run, byHand } = await createSchedule('repairTool-createdExport')
  // The run is on a Monday: a day earlier, the week up to 3 January would not be over yet.
  const cells = await cellsOf((await run(4)).file!)
  // Makes sure that there is something to compare, as two empty sheets would be equal as well.
  expect(cells).toHaveLength(4)
  expect(await cellsOf(Buffer.from((await byHand(lastWeek)).body, 'base64'))).toEqual(cells)
})

test('a scheduled PDF equals an export at the same time', async () => {
  const { run, byHand } = await createSchedule('repairTool-createdPDF')
  const { file } = await run(4)
  // The header has to be given by hand, in the words that the scheduled report finds for its
  // hotels.
  expect(printOf((await byHand(lastWeek, { pdfOption: {}, header: { left: 'Park and Seaview' } })).rawPayload)).toBe(
    printOf(file!),
  )
})

test('leaves out a hotel that is no longer accessible, and pauses the schedule if there are no others', async () => {
  const { db, run, call, reportSchedulerID } = await createSchedule('repairTool-createdExport')
  // Access ends after the schedule was saved, so only the run itself can notice.
  db.run('DELETE FROM memberships WHERE quorlID = 2 AND userID = ?', ann)
  const { file, remark } = await run(3)
  expect(remark).toMatch(/no longer has access: Park$/)
  // The remark stands above the headings. No total follows, because a single hotel has nothing to
  // be added up.
  expect((await cellsOf(file!)).map(([name]) => name)).toEqual([remark, 'Hotel', 'Seaview'])

  // Now no hotel has any product left, so the next run has nothing to tell and must fail rather
  // than send an empty table.
  db.run("UPDATE quorls SET products = '[]'")
  expect((await run(4)).failure).toMatch(/no longer/)
  const { reportScheduler } = await call(ann, 'report/reportSchedulerDetail', { reportSchedulerID })
  // Pausing must leave the chosen filters as they were, including the hotel that was left out.
  expect(reportScheduler).toMatchObject({ reportStatus: 'paused', meta: { filters } })
})

test('a scheduled PDF leaves out a hotel that is no longer accessible', async () => {
  const { db, run } = await createSchedule('repairTool-createdPDF')
  db.run('DELETE FROM memberships WHERE quorlID = 2 AND userID = ?', ann)
  expect((await run(3)).remark).toMatch(/no longer has access: Park$/)
})

test('a scheduled table includes a hotel that is only accessible through a cluster', async () => {
  const { db, run } = await createSchedule('repairTool-createdExport')
  const areaID = db.insert('analyticsAreas', { name: 'Coast' })
  db.insert('analyticsAreaQuorls', { areaID, quorlID: 2 })
  // Access to the cluster is given for single tools, here the one that the report is about.
  db.insert('analyticsAreaPeople', { areaID, userID: ann, tools: JSON.stringify(['repairTool']) })
  // The same loss of membership as in the tests above, where it removes Park. Here the cluster has
  // to make up for it.
  db.run('DELETE FROM memberships WHERE quorlID = 2 AND userID = ?', ann)
  const { file, remark } = await run(3)
  expect(remark).toBeFalsy()
  expect((await cellsOf(file!)).map(([name]) => name)).toContain('Park')
})

/**
 * A month and the same month a year earlier: their distance and their lengths are what `custom`
 * has to carry over to other days.
 */
const chosen = {
  startDate: '01.11.2026',
  endDate: '30.11.2026',
  startDateCompare: '01.11.2025',
  endDateCompare: '30.11.2025',
}
// With `custom`, the start keeps its distance, so 1 December 2026 leads to 1 December 2025. The
// end depends on the length chosen: a whole month gives all 31 days of December, while 1 to 7
// November gives 1 to 7 December.
test.for<[string, Parameters<typeof datesOfReport>, string[]]>([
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
    'dates at their original distance',
    [{ fromDate: '01.12.2026', toDate: '31.12.2026' }, chosen, 'custom'],
    ['01.12.2025', '31.12.2025'],
  ],
  [
    'a period of its original length',
    [{ fromDate: '01.12.2026', toDate: '31.12.2026' }, { ...chosen, endDateCompare: '07.11.2025' }, 'custom'],
    ['01.12.2025', '07.12.2025'],
  ],
  [
    'fixed dates if the report covers all data',
    [{ fromDate: '', toDate: '' }, chosen, 'custom'],
    ['01.11.2025', '30.11.2025'],
  ],
  ['nothing', [{ fromDate: '01.12.2026', toDate: '31.12.2026' }, chosen, ''], []],
])('compares the days of a report with %s', ([, asked, before]) => {
  const { startDateCompare, endDateCompare } = datesOfReport(...asked)
  // Missing and empty days both count as no comparison.
  expect([startDateCompare, endDateCompare].filter(Boolean)).toEqual(before)
})

test('offers the periods, comparisons and columns that suit a table', async () => {
  const { app } = await createNewYearHotel()
  const reader = reportContext({ server: app, session: backgroundSession(app.db, ann) })
  // A kept start of other days has two effects: it adds `custom` to the comparisons and the
  // combined column to the columns.
  const otherDays = { startDateCompare: '01.11.2026', endDateCompare: '30.11.2026' }
  const clusters = { areaCompare: { name: 'Coast', quorlIDs: [2] } }
  const columns = [36, 37, 38, 39, 40]
  // "Average resolution time change" combines the values of two periods.
  const combinedColumn = 41
  const cases: [type: string, exportParams: object, period: string, comparisons: string[], columns: number[]][] = [
    ['repairTool-createdPDF', {}, 'any', ['weekBefore', 'yearBefore'], columns],
    ['repairTool-createdPDF', otherDays, 'any', ['weekBefore', 'yearBefore', 'custom'], [...columns, combinedColumn]],
    ['repairTool-createdPDF', clusters, 'any', [], columns],
    ['tasks2-checklistsExport', {}, 'any', [], [1, 2]],
    ['member-usersExport', {}, 'none', [], [1, 2, 3, 4]],
  ]
  for (const [type, exportParams, period, comparisons, columnIDs] of cases) {
    const report = app.reports.get(type) as Report
    const stored = { exportParams } as never
    const { durationCompare } = report.filters!(reader, stored)
    expect(report.coveredPeriod, type).toBe(period)
    // Where nothing can be compared, the filter itself is missing, which counts as no options
    // here.
    expect(
      (durationCompare?.detail.options ?? []).map(({ value }) => value),
      type,
    ).toEqual(comparisons)
    expect(
      report.columns!(reader, stored).options.map(({ value }) => value),
      type,
    ).toEqual(columnIDs)
  }
})
