import { expect, test } from 'vitest'
import type { ReportRun } from '../../../api/entries/reports.ts'
import { backgroundSession } from '../../core/accounts/sessions.ts'
import { reportContext, type TableReport } from '../../entries/reports/report.ts'
import { ann, ben, cem } from '../../tasks/fixture.ts'
import { lostAndFound, createNewYearHotel } from '../entries/fixture.ts'
import { reportMaker, createDueRuns } from './runs.ts'

const { accessedType: tool } = lostAndFound

/** A hotel in which Ann schedules reports about the last week. Their documents are saved in analytics. */
async function createAreaHotel() {
  const hotel = await createNewYearHotel()
  const { app, db, call, goTo } = hotel
  await hotel.entry('1 9:30', 'REPAIR', { '1 10:30': 'do' })
  await hotel.entry('2 9:30', 'LOSTANDFOUND')
  const save = async (reportType: string, filters = {}) =>
    (
      await call(ann, 'report/saveReportSchedule', {
        reportName: reportType,
        reportType,
        quorlID: 1,
        timeZone: 'Europe/London',
        isRepeat: 'N',
        reportDateTime: '2027-01-03 06:30:00',
        outputAs: 'analytics',
        recipientEmails: null,
        meta: { filters: { duration: 'last7Days', ...filters } },
      })
    ).reportSchedule
  return {
    ...hotel,
    save,
    async pass() {
      goTo('3 7:00')
      createDueRuns(db)
      await reportMaker(app)()
    },
    documents: async (userID: number, more = {}): Promise<ReportRun[]> =>
      (await call(userID, 'report/reportQueueList', { listType: 'analytics', quorlID: 1, ...more })).reportQueueList
        .scheduleQueue,
  }
}

test('repairs, guest requests and each tool have their own reports, found by the name of their list', async () => {
  const { save, pass, documents, call } = await createAreaHotel()
  for (const type of ['repairToolExport', 'repairToolPDF', 'guestRequestExport', `${tool}Export`]) await save(type)
  await pass()
  expect((await documents(ann)).map(({ fileTitle, failure }) => fileTitle ?? failure).toSorted()).toEqual([
    'guestRequestExport.xlsx',
    'lostAndFoundExport.xlsx',
    'repairToolExport.xlsx',
    'repairToolPDF.pdf',
  ])
  const listed = async (reportType: string) =>
    (await call(ann, 'report/reportSchedulerList', { reportType, quorlID: 1 })).reportSchedulerList.map(
      (one: { reportType: string }) => one.reportType,
    )
  expect(await listed('repairTool')).toEqual(['repairToolExport', 'repairToolPDF'])
  expect(await listed('guestRequests')).toEqual(['guestRequestExport'])
  expect(await listed(tool)).toEqual([`${tool}Export`])
  expect(await listed(`${tool}Export`)).toEqual([`${tool}Export`])
})

test('a table contains the selected metrics of its hotel, and the dates', async () => {
  const { app } = await createAreaHotel()
  const report = app.reports.get('repairToolExport') as TableReport<object>
  const reader = reportContext({ server: app, session: backgroundSession(app.db, ann) }, 1)
  const asked = (reportColumns?: number[]) =>
    report.scheduledParameters!({ reportColumns }, { fromDate: '28.12.2026', toDate: '03.01.2027' })
  const written = async (reportColumns?: number[]) => {
    const { columnHeads, rows } = await report.table(reader, asked(reportColumns))
    const all: unknown[] = []
    for await (const piece of rows) all.push(...piece)
    return [columnHeads.length, all]
  }
  const begin = [expect.any(String), '28.12.2026 – 03.01.2027']
  expect(await written()).toEqual([7, [[...begin, 0.14, 1, 0.14, 1, 60]]])
  expect(await written([37, 40])).toEqual([4, [[...begin, 1, 60]]])
})

test('documents are accessible only to users who may schedule such reports in that hotel', async () => {
  const { db, get, enter, call, save, pass, documents } = await createAreaHotel()
  const { ID } = await save('repairToolExport')
  await save('guestRequestExport')
  await pass()
  const [run] = await documents(ann, { reportSchedulerID: ID, reportDateFrom: '03.01.2027' })
  expect(run).toMatchObject({ schedulerID: ID })
  expect(await documents(ann, { reportDateTo: '02.01.2027' })).toEqual([])

  const status = async (userID: number) => (await get(`/${run!.filePath}`, enter(userID))).statusCode
  expect(await documents(ben)).toEqual([])
  expect(await status(ben)).toBe(404)
  db.run("INSERT INTO rights (quorlID, module, action) VALUES (1, 'repair', 'report'), (2, 'repair', 'report')")
  expect(await documents(ben)).toMatchObject([{ ID: run!.ID }])
  expect(await status(ben)).toBe(200)

  // Cem works in another hotel, but knows the IDs.
  expect(await documents(cem, { quorlID: 2, reportSchedulerID: ID })).toEqual([])
  const foreign = { listType: 'analytics', quorlID: 1, reportSchedulerID: ID }
  expect(await call(cem, 'report/reportQueueList', foreign)).toMatchObject({ error: expect.any(String) })
  expect(await status(cem)).toBe(404)
})
