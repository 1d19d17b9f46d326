import { expect, test } from 'vitest'
import type { ReportRun } from '../../../api/reports.ts'
import { ann } from '../../tasks/fixture.ts'
import { lostAndFound, openNewYear } from '../entries/fixture.ts'
import { makeReports, writeDueRuns } from './runs.ts'

const { accessedType: tool } = lostAndFound

/** Ann has the week told among the documents, one report of each area. */
async function openAreas() {
  const hotel = await openNewYear()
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
      writeDueRuns(db)
      await makeReports(app)
    },
    documents: async (userID: number, more = {}): Promise<ReportRun[]> =>
      (await call(userID, 'report/reportQueueList', { listType: 'analytics', quorlID: 1, ...more })).reportQueueList
        .scheduleQueue,
  }
}

test('repairs, guest requests and each tool have reports of their own, by the word of their list', async () => {
  const { save, pass, documents, call } = await openAreas()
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
