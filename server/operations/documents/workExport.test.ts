import { expect, test } from 'vitest'
import { backgroundSession } from '../../core/accounts/sessions.ts'
import { reportContext, type Batches } from '../../entries/reports/report.ts'
import { createRoomTestHotel } from '../fixture.ts'
import { dayText } from '../works/records.ts'
import { dayList } from './dayList.ts'
import { dayReport } from './dayReport.ts'

test('the export names the same state differently for each routine', async () => {
  const { ann, ben, today, mine, step, post } = await createRoomTestHotel()
  const [cleaning] = await mine(ben, 2)
  await step(ben, cleaning!, 'in_progress')
  await step(ben, cleaning!, 'done')

  const day = dayText(today)
  const asked = { selectedQuorl: 1, duration: 'custom', fromDate: day, toDate: day, format: 'csv' }
  const { csv } = (await post('/qvStatistic/export', asked, ann)).json()
  const rows = csv.split('\r\n').map((row: string) => row.replaceAll('"', '').split(',').slice(1, 6).join(' '))
  expect(rows.slice(1)).toEqual([
    '101 inspection Stayover Clean Ann Lee',
    '101 housekeeping Stayover Clean Ben Bo',
    '102 inspection Departure Waiting for cleaning Ann Lee',
    '102 housekeeping Departure Waiting for checkout Ben Bo',
  ])
})

async function allOf<One>(batches: Batches<One>) {
  const all: One[] = []
  for await (const batch of batches) all.push(...batch)
  return all
}

test('a room that is closed is neither printed on the list nor counted as not done', async () => {
  const { app, ann, ben, call, mine, rooms, today } = await createRoomTestHotel()
  await mine(ben, 2)
  await call(ann, 'workUnit/setStatus', { unitID: rooms[0], housekeepingStatus: 'out_of_service' })
  const reader = reportContext({ server: app, session: backgroundSession(app.db, 1) })
  const asked = { quorlID: 1, pdfOption: { creditsTotal: true } }
  const day = dayText(today)
  const list = await dayList.content(reader, { ...asked, day })
  const printed = JSON.stringify(await allOf('parts' in list ? list.parts : []))
  const isPrinted = ['101', '102', 'Credits: 10', 'Credits: 5'].map(text => printed.includes(text))
  expect(isPrinted).toEqual([false, true, false, true])
  const report = await dayReport.content(reader, { ...asked, startDate: day, endDate: day })
  const rows = await allOf('rows' in report ? report.rows : [])
  expect(rows.map(([, , done]) => done)).toEqual(['0 / 1', '0 / 1'])
})

test('rooms and printed lists leave out notes that the hotel hides from its staff', async () => {
  const { app, db, ann, all, call, today } = await createRoomTestHotel()
  const notes = ['Late meeting', 'Afraid of dogs']
  db.run('UPDATE stays SET traces = ?, guestNotes = ?', ...notes)
  const reader = reportContext({ server: app, session: backgroundSession(db, 1) })
  async function shownNotes() {
    const works = await all()
    const room = await call(ann, 'work/details', {
      workID: works.find(({ conditions }) => conditions[0] === 'stay')!.ID,
    })
    const list = await dayList.content(reader, { quorlID: 1, pdfOption: {}, day: dayText(today) })
    const printed = await allOf('parts' in list ? list.parts : [])
    return [works, room, printed].map(shown => notes.filter(note => JSON.stringify(shown).includes(note)))
  }
  expect(await shownNotes()).toEqual([notes, notes, notes])
  const settings = { basicSettings: { hideGuestNotes: true } }
  db.run("UPDATE workModules SET settings = ? WHERE flavour = 'housekeeping'", JSON.stringify(settings))
  expect(await shownNotes()).toEqual([['Late meeting'], ['Late meeting'], ['Late meeting']])
})
