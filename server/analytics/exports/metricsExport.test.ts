/*
 * Runs the export of metrics end to end, from a posted request to CSV lines or PDF bytes. One long
 * test builds entries around New Year, sets the clock and then varies a shared request. The steps
 * depend on their order, since the entries give the expected numbers and a late database update
 * changes how dates are written.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { ann, ben } from '../../tasks/fixture.ts'
import { createNewYearHotel } from '../entries/fixture.ts'

// Restores the real clock even after a failed assertion, so that no set time leaks into another
// test.
afterEach(() => void vi.useRealTimers())

const reportParams = {
  table: 'createDoneTableModule',
  selectedTool: 'repairTool',
  type: 'REPAIR',
  quorlIds: [1, 2],
  startDate: '31.12.2026',
  endDate: '01.01.2027',
}

test('exports the selected columns of a table, if the user may see its metrics', async () => {
  const { app, enter, post, entry, goTo } = await createNewYearHotel()
  // This entry lies before the period, so only comparisons count it. The other three give 3
  // created. Two of them were done after 60 and 30 minutes, hence the average of 45.
  await entry('30 9:00', 'REPAIR')
  await entry('31 9:00', 'REPAIR', { '31 10:00': 'do' })
  await entry('1 9:00', 'REPAIR', { '1 9:30': 'do' })
  await entry('1 9:00', 'REPAIR')
  goTo('3 9:00')
  // A given "more" replaces the default, so a request with pdfOption carries no CSV format and
  // goes to the PDF route.
  const take = async (who: number, params: object, reportColumns = [40, 37], more: object = { format: 'csv' }) => {
    const body = { reportParams: { ...reportParams, ...params }, reportColumns, ...more }
    return post(`/analytics/export/${'pdfOption' in more ? 'pdf' : 'data'}`, body, enter(who))
  }
  const lines = async (...asked: Parameters<typeof take>) => (await take(...asked)).json().csv.split('\r\n')

  // Columns keep the order of the table, although 40 was asked for before 37. Without finished
  // entries, the average stays empty instead of 0.
  expect(await lines(ann, {})).toEqual([
    '"Hotel","Days","Created (Total)","Average resolution time (Minutes)"',
    '"Park","31.12.2026 – 01.01.2027",0,',
    '"Seaview","31.12.2026 – 01.01.2027",3,45',
    ',,,',
    '"All properties","31.12.2026 – 01.01.2027",3,45',
  ])
  // A single hotel gets neither a total nor the empty row before it.
  expect(
    await lines(ann, { quorlIds: [1], startDateCompare: '29.12.2026', endDateCompare: '30.12.2026' }, [37]),
  ).toEqual([
    '"Hotel","Days","Created (Total)","Created (Total), 29.12.2026 – 30.12.2026"',
    '"Seaview","31.12.2026 – 01.01.2027",3,1',
  ])
  expect(await lines(ann, { quorlIds: [1], byPerson: true }, [37, 39])).toEqual([
    '"Person","Days","Created (Total)","Done (Total)"',
    '"Ann Lee","31.12.2026 – 01.01.2027",3,0',
    '"Ben Bo","31.12.2026 – 01.01.2027",0,2',
    ',,,',
    '"All","31.12.2026 – 01.01.2027",3,2',
  ])
  // A user who did nothing in one of the two periods is included.
  expect(
    await lines(
      ann,
      {
        quorlIds: [1],
        byPerson: true,
        startDate: '01.01.2027',
        startDateCompare: '30.12.2026',
        endDateCompare: '30.12.2026',
      },
      [39],
    ),
  ).toEqual([
    '"Person","Days","Done (Total)","Done (Total), 30.12.2026 – 30.12.2026"',
    '"Ann Lee","01.01.2027 – 01.01.2027",0,0',
    '"Ben Bo","01.01.2027 – 01.01.2027",1,0',
    ',,,',
    '"All","01.01.2027 – 01.01.2027",1,0',
  ])
  const paper = await take(ann, {}, [37], { pdfOption: {} })
  expect(paper.headers['content-disposition']).toContain('Repairs')
  expect(paper.rawPayload.subarray(0, 4).toString()).toBe('%PDF')

  expect((await take(ben, {})).statusCode).toBe(403)
  expect((await take(ann, { startDate: '31.02.2026' })).statusCode).toBe(400)
  expect((await take(ann, { table: 'users' })).statusCode).toBe(400)
  // Invalid dates are refused even for a table that counts as of today.
  expect((await take(ann, { table: 'activeUsersTableModule', startDate: '31.02.2026' })).statusCode).toBe(400)
  expect(app.reports.has('figuresPDF')).toBe(true)

  // Applies to every hotel, so it must follow the assertions that expect dates with dots. Requests
  // still send those.
  app.db.run(`UPDATE quorls SET globals = '{"dateformat": {"formats": {"date": "MM/DD/YYYY"}}}'`)
  const comparison = { startDateCompare: '29.12.2026', endDateCompare: '30.12.2026' }
  expect(await lines(ann, { quorlIds: [1], ...comparison }, [37])).toEqual([
    '"Hotel","Days","Created (Total)","Created (Total), 12/29/2026 – 12/30/2026"',
    '"Seaview","12/31/2026 – 01/01/2027",3,1',
  ])
  const users = { table: 'activeUsersTableModule', selectedTool: 'member' }
  const { headers } = await take(ann, users, [1], { pdfOption: {} })
  expect(decodeURIComponent(String(headers['content-disposition']))).toContain('01/03/2027.pdf')
})
